/** As the node's agent tells it. */
export interface TimeSyncStatus {
  now_iso: string;
  timezone: string;
  installed: boolean;
  /** Sets the clock when the machine starts. */
  auto_sync: boolean;
  synchronized: boolean;
  /** The source that is set, and the one in use. */
  ntp_server: string;
  active_server: string;
  offset_text: string;
}

export const SERVER_OPTIONS = [
  { label: '阿里云 NTP（推荐）', server: 'ntp.aliyun.com' },
  { label: '腾讯云 NTP', server: 'ntp.tencent.com' },
  { label: '中国 NTP 项目', server: 'cn.ntp.org.cn' },
  { label: '国际池（国内节点）', server: 'cn.pool.ntp.org' },
];
