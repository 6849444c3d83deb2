/*
 * Publishes a local folder or ZIP archive as a Pages deployment. deployProject runs the stages in
 * order: it fetches temporary COS credentials, uploads under the path they name, creates a
 * deployment from the upload and polls until the build succeeds, fails or runs out of time. The
 * Transfer handed down through the stages carries the abort signal, the progress callback and the
 * log. An error from any stage ends the run, except that a failed status lookup is logged and
 * tried again.
 */
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { PagesEnvironment, PagesProjectRef } from '@bridge/edgeone-pages';
import { messageOf } from '../core/ipc';
import type { Transfer } from '../task/transfer';
import { uploadObjects, type LocalObject, type PagesUploadTarget } from './bucket';
import { pagesApiRequest } from './client';
import { listFiles } from './files';
import { getDeploymentList } from './projects';

const POLL_INTERVAL = 3000;
const MAX_WAIT = 300_000;

const BUILDING = ['Pending', 'Process'];
const FAILURES = new Map([
  ['Failed', '部署构建失败'],
  ['Canceled', '部署已被取消'],
  ['Cancelled', '部署已被取消'],
]);

export type DeploymentOrder = PagesProjectRef & { localPath: string; env: PagesEnvironment };

/** What the service builds from. */
interface Uploaded {
  DistType: 'Zip' | 'Folder';
  /**
   * For a Zip the key of the archive itself, for a Folder the prefix that its uploaded files
   * share.
   */
  TempBucketPath: string;
}

function stopIfCancelled({ signal }: Transfer): void {
  if (signal.aborted) throw new Error('部署已取消');
}

async function requestCosTempToken({ credentialId, projectId }: DeploymentOrder): Promise<PagesUploadTarget> {
  const { Bucket, Region, TargetPath, Credentials } = await pagesApiRequest<PagesUploadTarget>(
    credentialId,
    'DescribePagesCosTempToken',
    { ProjectId: projectId },
  );
  // The type argument is not checked at run time. Without this test a missing TargetPath would
  // give keys such as "undefined/index.html".
  if (!Bucket || !Region || !TargetPath || !Credentials) throw new Error('获取 COS 临时凭证失败: 应答不完整');
  return { Bucket, Region, TargetPath, Credentials };
}

/**
 * Object keys take forward slashes, while relative paths on Windows come with backslashes:
 * TargetPath "a/b" and "css\site.css" give "a/b/css/site.css".
 */
const keyOf = ({ TargetPath }: PagesUploadTarget, name: string) =>
  `${TargetPath}/${name}`.replaceAll('\\', '/');

/**
 * Maps the upload onto 25 to 75 percent of the whole task, while the text shows the upload's own
 * share: a fraction of 0.25 gives 25 + 12 = 37 with "25%".
 */
const upload = (target: PagesUploadTarget, objects: LocalObject[], { signal, onProgress }: Transfer) =>
  uploadObjects(target, objects, signal, (fraction) =>
    onProgress(25 + Math.floor(fraction * 50), `上传中 ${Math.floor(fraction * 100)}%`),
  );

async function uploadZip(target: PagesUploadTarget, path: string, task: Transfer): Promise<Uploaded> {
  task.addLog(`上传 ZIP 包: ${path}`);
  const key = keyOf(target, basename(path));
  await upload(target, [{ path, key, sliced: true }], task);
  task.addLog(`ZIP 上传完成: ${key}`);
  return { DistType: 'Zip', TempBucketPath: key };
}

async function uploadFolder(target: PagesUploadTarget, folder: string, task: Transfer): Promise<Uploaded> {
  task.addLog(`扫描文件夹: ${folder}`);
  const files = await listFiles(folder, task.signal);
  task.addLog(`共发现 ${files.length} 个文件`);
  // Thrown before anything is uploaded, so an empty folder creates no deployment.
  if (!files.length) throw new Error('目录中没有可部署的文件');
  const objects = files.map(({ path, relativePath }) => ({
    path,
    key: keyOf(target, relativePath),
  }));
  await upload(target, objects, task);
  task.addLog('文件上传完成');
  return { DistType: 'Folder', TempBucketPath: target.TargetPath };
}

/**
 * The fields of Uploaded are spread into the request under their own names, so renaming one there
 * changes what the service receives.
 */
async function createPagesDeployment({ credentialId, projectId, env }: DeploymentOrder, uploaded: Uploaded) {
  const { DeploymentId } = await pagesApiRequest<{ DeploymentId: string }>(
    credentialId,
    'CreatePagesDeployment',
    {
      ProjectId: projectId,
      ViaMeta: 'Upload',
      Provider: 'Upload',
      Env: env,
      ...uploaded,
    },
  );
  // pollDeployment finds its record by this ID and would have nothing to look for without it.
  if (!DeploymentId) throw new Error('创建部署失败: 应答中没有部署 ID');
  return DeploymentId;
}

/** Ends when the build has succeeded. */
async function pollDeployment(
  { credentialId, projectId }: DeploymentOrder,
  id: string,
  task: Transfer,
): Promise<void> {
  const { signal, onProgress, addLog } = task;
  addLog('等待构建完成...');
  const began = Date.now();
  // The limit is tested before the pause, so the last look can start up to one POLL_INTERVAL after
  // the five minutes are over.
  while (Date.now() - began <= MAX_WAIT) {
    // An abort rejects the pause at once with Node's AbortError, so a cancel need not wait out the
    // interval.
    await pause(POLL_INTERVAL, undefined, { signal });
    // The build goes on, whatever becomes of a look at it.
    const found = await getDeploymentList(credentialId, projectId, [id]).catch((error: unknown) => {
      addLog(`查询构建状态失败: ${messageOf(error)}，继续等待...`);
    });
    // The lookup is given no signal, so a cancel that arrives during it is noticed here.
    stopIfCancelled(task);
    // Undefined means that the lookup failed, since the catch above returns nothing. An empty list
    // goes on to the next check.
    if (!found) continue;
    const deployment = found.find(({ deploymentId }) => deploymentId === id);
    if (!deployment) {
      addLog('未找到部署记录，继续等待...');
      continue;
    }
    const { status } = deployment;
    addLog(`构建状态: ${status}`);
    onProgress(85, `构建中: ${status}`);
    if (status === 'Success') return;
    // A missing status keeps the loop waiting just as the building ones do. A status in neither
    // table, say "Paused", ends the wait with "部署未成功: Paused".
    if (status && !BUILDING.includes(status))
      throw new Error(FAILURES.get(status) ?? `部署未成功: ${status}`);
  }
  throw new Error('部署超时');
}

/** Uploads a folder or a ZIP archive, has it built, and follows the build. */
export async function deployProject(order: DeploymentOrder, task: Transfer): Promise<void> {
  const { projectId, localPath } = order;
  const { onProgress, addLog } = task;
  addLog(`部署项目: ${projectId}`);
  onProgress(10, '获取上传凭证...');
  addLog('获取 COS 临时凭证...');
  const target = await requestCosTempToken(order);
  stopIfCancelled(task);
  addLog(`COS Bucket: ${target.Bucket}, Region: ${target.Region}`);

  onProgress(25, '上传文件中...');
  addLog('扫描本地文件...');
  const source = await stat(localPath);
  // A folder named "site.zip" is still uploaded as a folder, because the name counts only for a
  // regular file. stat follows links, so a link to an archive passes as a file if the link's own
  // name ends in .zip.
  const uploaded =
    source.isFile() && /\.zip$/i.test(localPath)
      ? await uploadZip(target, localPath, task)
      : await uploadFolder(target, localPath, task);

  // The last moment at which a cancel keeps the files from going live.
  stopIfCancelled(task);
  onProgress(80, '触发部署...');
  const deploymentId = await createPagesDeployment(order, uploaded);
  addLog(`部署已触发: ${deploymentId}`);

  // From here on a cancel ends only the watching; no request takes the deployment back.
  await pollDeployment(order, deploymentId, task);
  onProgress(100, '部署成功');
  addLog('构建成功！');
}
