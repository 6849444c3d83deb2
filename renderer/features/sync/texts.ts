/** How sync between desktops speaks to the operator. */
const RESULT_TEXT: Record<string, string | undefined> = {
  ok: '成功',
  error: '失败',
  no_remote: '云端暂无数据',
  busy: '已有同步操作进行中',
  uptodate: '已是最新',
  ca_changed: '待确认 CA 变更',
  newer_remote: '云端有更新的数据',
};

export const resultText = (result: string | null) =>
  result === null ? '未执行' : (RESULT_TEXT[result] ?? result);

export const hasExpired = (hours: number | null) => hours !== null && hours < 0;

/** How long a certificate still lasts. */
export function fmtCertHours(hours: number | null): string {
  if (hours === null) return '未知';
  if (hasExpired(hours)) return '已过期';
  return hours < 48 ? `${Math.round(hours)} 小时` : `${Math.round(hours / 24)} 天`;
}

/** For a replica whose certificate ran out while its primary was off. */
export const EXPIRED_ADVICE = '请打开主端电脑，待其上传后点击“立即同步”';
