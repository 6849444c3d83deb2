import { useAction } from '@/composables/useAction';
import { confirmed, promptText, toast } from '@/lib/feedback';

/** Makes this desktop a replica with a file that its primary has exported. */
export function useBundleImport() {
  const importing = useAction(async (password: string) => {
    let reply = await api.syncImportBundle({ password });
    if ('canceled' in reply) return;
    if (reply.needConfirm) {
      const agreed = await confirmed(
        `导入将覆盖本机现有的 ${reply.localCount} 条节点记录（原有数据不可恢复）。是否继续？`,
        { title: '覆盖本地数据', confirm: '覆盖并导入', danger: true },
      );
      if (!agreed) return;
      reply = await api.syncImportBundle({ password, confirmReplace: true });
    }
    if ('nodes' in reply) toast.success(`导入完成（${reply.nodes} 个节点），建议重启应用使模式完全生效`);
  }, '导入失败');

  async function startImport() {
    const password = await promptText('输入主端导出协同文件时设置的口令。', {
      title: '导入协同文件',
      placeholder: '导出口令',
      secret: true,
      confirm: '选择文件',
    });
    if (password !== null) await importing.run(password);
  }

  return { importing, startImport };
}
