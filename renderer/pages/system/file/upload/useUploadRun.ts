import { ref } from 'vue';
import { useBridgeEvent } from '@/composables/useBridgeEvent';
import { askBeforeClosing } from '@/lib/closeQuestion';
import { cleanIpcError, confirmed, toast } from '@/lib/feedback';
import { uploadFile } from '../api';
import type { NodeFolder } from '../entries';
import type { UploadRow } from './rows';
import type { UploadList } from './useUploadList';

function showSummary(rows: UploadRow[], wasCancelled: boolean) {
  const completed = rows.filter(({ status }) => status === 'completed').length;
  const failed = rows.filter(({ status }) => status === 'error').length;
  if (wasCancelled) toast.warning(`上传已取消，已完成 ${completed} 个`);
  else if (!failed) toast.success(`上传完成！成功 ${completed} 个文件`);
  else if (completed) toast.warning(`上传完成！成功 ${completed} 个，失败 ${failed} 个`);
  else toast.error(`上传失败！${failed} 个文件全部失败`);
}

/** Sends the rows of a list one after another. A run keeps the node and the rows of its start. */
export function useUploadRun(folder: () => NodeFolder, list: UploadList, onUploaded: () => void) {
  /** The start waits for duplicate checks. */
  const isPreparing = ref(false);
  const isUploading = ref(false);
  let uploadCancelled = false;
  let sending: UploadRow | undefined;

  useBridgeEvent(api.uploadOnProgress, ({ msg }) => {
    if (sending) sending.progressMsg = msg;
  });

  async function send(nodeId: string, row: UploadRow) {
    sending = row;
    row.status = 'uploading';
    row.progressMsg = '';
    try {
      await uploadFile(nodeId, row.localPath, row.target);
      row.status = 'completed';
    } catch (failure) {
      row.status = 'error';
      row.error = cleanIpcError(failure, '上传失败');
    } finally {
      sending = undefined;
    }
  }

  async function run(nodeId: string, rows: UploadRow[]) {
    uploadCancelled = false;
    list.errorMessage.value = '';
    for (const row of rows) {
      if (uploadCancelled) break;
      if (row.status === 'completed') continue;
      if (row.duplicateAction === 'skip') row.status = 'skipped';
      else await send(nodeId, row);
    }
    list.fileList.value = list.fileList.value.filter(({ status }) => status !== 'skipped');
    showSummary(rows, uploadCancelled);
    onUploaded();
  }

  async function startUpload() {
    const { nodeId } = folder();
    const rows = list.fileList.value;
    if (!nodeId || !rows.length || isPreparing.value || isUploading.value) return;
    try {
      isPreparing.value = true;
      if (!(await list.approve(rows))) return;
      isPreparing.value = false;
      isUploading.value = true;
      await run(nodeId, rows).finally(askBeforeClosing('未完成的上传（会中断）'));
    } catch (failure) {
      list.report('error', cleanIpcError(failure, '上传异常'));
    } finally {
      isPreparing.value = false;
      isUploading.value = false;
    }
  }

  async function cancelUpload() {
    const question = { title: '取消上传', confirm: '确定取消', cancel: '继续上传', danger: true };
    if (!(await confirmed('确定要取消上传吗？已完成的文件不会被删除。', question))) return;
    // The run may have ended while the question stood.
    if (!isUploading.value) return;
    uploadCancelled = true;
    await api.uploadCancel();
  }

  return { isPreparing, isUploading, startUpload, cancelUpload };
}
