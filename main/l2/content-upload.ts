import { stat } from 'node:fs/promises';
import { membersOf } from '../core/checks';
import { reasonOf, translated } from '../core/reason';
import { startTask, type AddLog, type OnProgress } from '../task/manager';
import { megabytes } from '../task/transfer';
import type { Peer } from '../transport/exchange';
import { FileReadError, sendFile, type FileToSend } from '../transport/send-file';
import { l2Peer } from './channel';

async function send(peer: Peer, file: FileToSend) {
  try {
    return await sendFile(peer, file);
  } catch (error) {
    if (file.signal?.aborted) throw file.signal.reason;
    if (error instanceof FileReadError) throw new Error(`读取文件失败: ${reasonOf(error)}`, { cause: error });
    throw new Error(`上传失败: ${reasonOf(error)}`, { cause: error });
  }
}

function checkReply(status: number, text: string): void {
  const start = text.slice(0, 200);
  if (status < 200 || status > 299) throw new Error(`L2 返回 HTTP ${status}: ${start}`);
  let reply: { success?: boolean; message?: string };
  try {
    reply = membersOf(JSON.parse(text));
  } catch (error) {
    throw new Error(`L2 返回非 JSON: ${start}`, { cause: error });
  }
  if (!reply.success) throw new Error(reply.message || 'L2 返回失败');
}

/** Replaces the content of an edge site by a zip file of this computer; returns the task's id. */
export async function uploadContent(content: unknown): Promise<string> {
  const { siteId, filePath } = membersOf(content);
  if (!siteId) throw new Error('缺少参数 siteId');
  if (!filePath) throw new Error('缺少参数 filePath');
  const localPath = String(filePath);
  const peer = await l2Peer('未配置 L2 主控');
  const { size } = await stat(localPath).catch((error: unknown) => {
    throw translated(error);
  });

  async function upload(
    _taskId: string,
    signal: AbortSignal | undefined,
    onProgress: OnProgress,
    addLog: AddLog,
  ) {
    onProgress(0, '准备上传...');
    addLog(`文件大小: ${megabytes(size)}MB`);
    const { status, text } = await send(peer, {
      method: 'PUT',
      path: `/caddy/sites/${encodeURIComponent(String(siteId))}/content`,
      type: 'application/zip',
      localPath,
      size,
      signal,
      onSent(sent) {
        const progress = Math.round((sent / size) * 100);
        onProgress(progress, `上传中 ${progress}%`);
      },
    });
    checkReply(status, text);
    onProgress(100, '上传完成');
    addLog('L2 返回: 上传成功');
  }

  return startTask({
    name: `上传站点内容 #${siteId}`,
    type: 'l2-content-upload',
    data: { siteId, filePath: localPath, size },
    job: upload,
    logTitle: 'L2上传',
    logPrefix: '任务异常: ',
  });
}
