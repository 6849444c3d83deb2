import { randomBytes } from 'node:crypto';
import { symlinkSync } from 'node:fs';
import { globalAgent } from 'node:https';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Project } from '../../test/peers/edgeone-pages/account';
import { TEMPORARY_KEYS } from '../../test/peers/edgeone-pages/bucket';
import { PAGES_CREDENTIAL, startPages, type PagesService } from '../../test/peers/edgeone-pages/service';
import { request } from '../../test/request';
import { addCredential, folderWith, MEGABYTE } from '../../test/transfers';
import type { Tree } from '../../test/trees';
import { database } from '../core/database';
import { settings } from '../core/settings';
import { taskManager } from '../task/manager';
import { registerPagesIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));
// The pause between two looks at a build only moves the clock.
vi.mock('node:timers/promises', () => ({
  // No real time passes. A pause sets the clock forward instead, so a time limit measured by the
  // date is reached at once.
  setTimeout: async (milliseconds: number) => void vi.setSystemTime(Date.now() + milliseconds),
}));

/**
 * Names and sizes that are easy to get wrong: characters that mean something in a URL, an empty
 * file, a folder that ends like an archive, and a file above the `SLICE_SIZE` of the bucket client
 * that does not end on a full megabyte.
 */
const SITE: Tree = {
  'index.html': '<h1>你好</h1>',
  '文章/说明 #1 100%+?.html': '正文',
  '文章/空': '',
  'assets.zip/video.bin': randomBytes(3 * MEGABYTE + 17),
};
/** What builds and editors leave in a folder, and no site may show. */
const PRIVATE: Tree = {
  '.env': 'DATABASE_PASSWORD=secret',
  '.env.production': 'API_KEY=secret',
  '.git/config': '[remote "origin"]',
  '.edgeone/project.json': '{}',
  '文章/.DS_Store': 'x',
  'assets/node_modules/icons/.env': 'API_KEY=secret',
  // On Linux a file of this name, as some tools unpack an archive from Windows.
  'server\\.env': 'API_KEY=secret',
  'assets/node_modules/icons/.git/config': 'x',
  'node_modules/left-pad/index.js': 'x',
};
/**
 * Far more files than the eight that are uploaded at once, so a cancel finds most of them still
 * waiting.
 */
const manyFiles = () =>
  Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`many/${index}.txt`, 'x']));

/**
 * The spy lets the real method run and records its result, which is how `start` gets hold of the
 * job's promise.
 */
const executeTask = vi.spyOn(taskManager, 'executeTask');
let pages: PagesService;
let blog: Project;

beforeAll(async () => {
  await database.init();
  addCredential(PAGES_CREDENTIAL.type, PAGES_CREDENTIAL.config);
  pages = await startPages();
  globalAgent.options.ca = pages.caCert;
  registerPagesIpc();
});
beforeEach(() => {
  // Also undoes the dead bucket address that one of the tests writes into the settings.
  Object.assign(settings, pages.settings);
  pages.reset();
  blog = pages.account.add('blog');
});
afterAll(() => pages.stop());

/** `ended` settles when the job has ended, which may be later than its task says. */
async function start(localPath: string, env?: string) {
  const id = await request('edgeonePagesDeploy', {
    credentialId: 1,
    projectId: 'pages-blog',
    localPath,
    env,
  });
  const task = taskManager.getTask(id)!;
  // The latest recorded call belongs to the request just made, as long as no other task was
  // started in between.
  const job: Promise<void> = executeTask.mock.results.at(-1)!.value;
  // The task is copied only once the job has settled, so the copy holds its final status and
  // message.
  const ended = job.then(() => ({ ...task, log: task.logs.map(({ message }) => message) }));
  return { task, ended, cancel: () => taskManager.cancelTask(id) };
}
const deploy = async (localPath: string, env?: string) => (await start(localPath, env)).ended;
const creations = () => pages.calls.filter(({ Action }) => Action === 'CreatePagesDeployment');

function expectUploaded(files: Tree): void {
  // Both lists are sorted because parallel uploads arrive in no fixed order. Comparing the full
  // lists also catches an object that should not have been sent.
  expect([...pages.objects.keys()].toSorted()).toEqual(
    Object.keys(files)
      .map((path) => `upload/blog/${path}`)
      .toSorted(),
  );
  for (const [path, content] of Object.entries(files))
    expect(pages.objects.get(`upload/blog/${path}`)!.equals(Buffer.from(content)), path).toBe(true);
}

test('a folder arrives byte for byte, without what its links lead to, and its build is followed', async () => {
  const site = {
    ...SITE,
    '.environment': 'x',
    '.gitignore': 'x',
    '.well-known/security.txt': 'x',
    'assets/node_modules/icons/Feather.ttf': 'font',
  };
  // The private files lie among the others, while only `site` is expected in the bucket later.
  const [folder, outside] = [folderWith({ ...site, ...PRIVATE }), folderWith({ secret: '私钥' })];
  symlinkSync(outside, join(folder, 'outside'));
  symlinkSync('index.html', join(folder, 'home.html'));
  // The deployed path is itself a link, named like an archive but leading to a folder. It must be
  // followed and deployed as `Folder`, unlike the links inside.
  const linkToFolder = join(folderWith(), 'dist.zip');
  symlinkSync(folder, linkToFolder);
  blog.build = ['Process', 'Success'];

  const outcome = await deploy(linkToFolder);
  // The log counts 8 files: four from `SITE` and the four added above. Neither link inside the
  // folder is counted, nor is anything from `PRIVATE`.
  expect(outcome.log).toEqual([
    '部署项目: pages-blog',
    '获取 COS 临时凭证...',
    'COS Bucket: pages-upload-1250000000, Region: ap-guangzhou',
    '扫描本地文件...',
    `扫描文件夹: ${linkToFolder}`,
    '共发现 8 个文件',
    '文件上传完成',
    `部署已触发: ${blog.deployments[0]?.DeploymentId}`,
    '等待构建完成...',
    '构建状态: Process',
    '构建状态: Success',
    '构建成功！',
  ]);
  expect(outcome.status).toBe('completed');
  expectUploaded(site);
  expect(creations()).toMatchObject([
    {
      ViaMeta: 'Upload',
      Provider: 'Upload',
      Env: 'Production',
      DistType: 'Folder',
      TempBucketPath: 'upload/blog',
    },
  ]);
  // The outcome includes the task's data and its log, so neither the API token nor a temporary key
  // may turn up in either.
  for (const secret of [PAGES_CREDENTIAL.config.apiToken, ...Object.values(TEMPORARY_KEYS)])
    expect(JSON.stringify(outcome)).not.toContain(secret);
});

// The ending is recognised in capitals too, and `TempBucketPath` names the object itself, where a
// folder's deployment names the common prefix.
test('an archive goes up as one object', async () => {
  const files = { '站点.ZIP': randomBytes(MEGABYTE + 1) };
  expect(await deploy(join(folderWith(files), '站点.ZIP'), 'Preview')).toMatchObject({ status: 'completed' });
  expectUploaded(files);
  expect(creations()).toMatchObject([
    { Env: 'Preview', DistType: 'Zip', TempBucketPath: 'upload/blog/站点.ZIP' },
  ]);
});

test('the progress follows the bytes', async () => {
  const held = pages.faults.hold('/bucket/upload/blog/last');
  const { task, ended } = await start(folderWith({ first: 'x'.repeat(300), last: 'x'.repeat(100) }));
  // While `last` is held, 300 of 400 bytes have been sent, which is 75%. Polling is needed because
  // the sizes are measured beside the uploads, so the share may be known only later.
  await expect.poll(() => [task.progress, task.message]).toEqual([62, '上传中 75%']);
  await held.release();
  await ended;
});

function withDanglingLink(): string {
  const folder = folderWith({ 'index.html': 'x' });
  // The link's target does not exist, so looking it up fails with ENOENT.
  symlinkSync('gone', join(folder, 'logo.png'));
  return folder;
}

// The sources are functions, so each folder is made when its test runs and not while the table is
// built.
test.each<[string, () => string, string]>([
  ['an empty folder', () => folderWith(), '目录中没有可部署的文件'],
  ['a folder with a dangling link', withDanglingLink, '本机文件不存在（ENOENT'],
  [
    'another kind of archive',
    () => join(folderWith({ 'site.tar': 'x' }), 'site.tar'),
    '本机路径不是文件夹（ENOTDIR',
  ],
])('%s does not go live', async (_, source, message) => {
  expect(await deploy(source())).toMatchObject({
    status: 'failed',
    message: expect.stringContaining(message),
  });
  // These failures come before the first upload: the bucket stays empty as well.
  expect([creations(), pages.objects.size]).toEqual([[], 0]);
});

// The faults meet an empty file, one large enough for slices, and a connection cut midway. Other
// files may already be stored by then, so only the creation is ruled out.
test.each([
  ['文章/空', { refuse: 'Access Denied.' }, 'Access Denied.'],
  ['assets.zip/video.bin', { refuse: 'Request has expired' }, 'Request has expired'],
  ['index.html', { cut: true }, '上传失败: 连接中断'],
])('nothing goes live when %s meets %j', async (path, fault, message) => {
  pages.faults.set(`/bucket/upload/blog/${path}`, fault);
  expect(await deploy(folderWith(SITE))).toMatchObject({
    status: 'failed',
    message: expect.stringContaining(message),
  });
  expect(creations()).toEqual([]);
});

test('a dead bucket is told in Chinese', async () => {
  // Nothing is expected to listen on port 1, so the connection is refused at once.
  settings.cosBucketUrl = 'https://127.0.0.1:1';
  expect((await deploy(folderWith(SITE))).message).toContain('上传失败: 连接被拒绝');
});

test('the first refused file ends the uploads that still wait for their reply', async () => {
  // Holds every bucket request and is never released, so `first` can end only by being cancelled.
  const silent = pages.faults.hold('/bucket');
  const refusal = pages.faults.hold('/bucket/upload/blog/second', { refuse: 'Access Denied.' });
  const { ended } = await start(folderWith({ first: 'x', second: 'x' }));
  await silent.reached;
  await refusal.release();
  expect(await ended).toMatchObject({ status: 'failed', message: 'Access Denied.' });
  // Polled because the service may notice the closed connection a little after the job has ended.
  await expect.poll(pages.unanswered).toBe(0);
});

test.each([
  ['the request for keys', '/api/DescribePagesCosTempToken'],
  ['the upload', '/bucket'],
])('nothing goes live after a cancel during %s', async (_, path) => {
  const held = pages.faults.hold(path);
  const { ended, cancel } = await start(folderWith({ ...SITE, ...manyFiles() }));
  await held.reached;
  cancel();
  await held.release();
  expect(await ended).toMatchObject({ status: 'cancelled', message: '任务已被用户取消' });
  expect(creations()).toEqual([]);
  // Of the 64 files, at most the eight already under way when the cancel came can still arrive.
  expect(pages.objects.size).toBeLessThanOrEqual(8);
});

// Each `arrange` runs inside its test, after `beforeEach` has reset the service and created the
// `blog` it changes.
test.each<[string, () => unknown, string]>([
  [
    'no keys',
    () => pages.replies.set('DescribePagesCosTempToken', '{"Code":0}'),
    '获取 COS 临时凭证失败: 应答不完整',
  ],
  [
    'a refused creation',
    () => pages.faults.set('/api/CreatePagesDeployment', { refuse: '次数已用完' }),
    '次数已用完',
  ],
  [
    'a creation without an id',
    () => pages.replies.set('CreatePagesDeployment', '{"Code":0}'),
    '创建部署失败: 应答中没有部署 ID',
  ],
  ['a failed build', () => (blog.build = ['Process', 'Failed']), '部署构建失败'],
  ['a canceled build', () => (blog.build = ['Canceled']), '部署已被取消'],
  ['a cancelled build', () => (blog.build = ['Cancelled']), '部署已被取消'],
  ['any other end', () => (blog.build = ['Process', 'Timeout']), '部署未成功: Timeout'],
])('the task fails with %s', async (_, arrange, message) => {
  arrange();
  expect(await deploy(folderWith({ 'index.html': 'x' }))).toMatchObject({ status: 'failed', message });
});

test('a build is followed past refused looks and newer deployments', async () => {
  blog.build = ['Pending', 'Process', 'Success'];
  const look = pages.faults.hold('/api/DescribePagesDeployments', { refuse: '限流' });
  const { ended } = await start(folderWith({ 'index.html': 'x' }));
  await look.reached;
  // Five newer failed deployments push the followed one off the top of the list, so it must be
  // found by its id and not by its place.
  for (let newer = 0; newer < 5; newer++) pages.account.addDeployment(blog, { Status: 'Failed' });
  // Cleared before the release, so the look already held is refused and the following ones get
  // real replies.
  pages.faults.clear();
  await look.release();
  const { status, log } = await ended;
  expect([status, log]).toEqual([
    'completed',
    expect.arrayContaining(['查询构建状态失败: 限流，继续等待...']),
  ]);
});

test('another deployment’s success does not count, and the wait ends after five minutes', async () => {
  // The only deployment listed has a foreign id, so its success must not end the wait.
  const Deployments = [{ DeploymentId: 'another', Status: 'Success' }];
  pages.replies.set(
    'DescribePagesDeployments',
    JSON.stringify({ Code: 0, Data: { Response: { Deployments } } }),
  );
  const { message, log } = await deploy(folderWith({ 'index.html': 'x' }));
  expect(message).toBe('部署超时');
  // The clock moves only by the mocked pauses, so the number of looks before the time limit is
  // exact.
  expect(log.filter((line) => line === '未找到部署记录，继续等待...')).toHaveLength(101);
});
