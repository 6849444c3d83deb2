/*
 * Runs the Pages requests through their registered handlers against a local test service and
 * checks replies, outgoing calls, tasks and log entries. The service, the database and the
 * settings are set up once and shared. Before each test the service and the log spy are reset, but
 * credentials stay in the database, so tests that need another configuration add their own and use
 * its ID.
 */
import { globalAgent } from 'node:https';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { RequestName } from '@bridge/channels';
import { PAGES_CREDENTIAL, startPages, type PagesService } from '../../test/peers/edgeone-pages/service';
import { request } from '../../test/request';
import { addCredential } from '../../test/transfers';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { settings } from '../core/settings';
import { taskManager } from '../task/manager';
import { registerPagesIpc } from './requests';

// Vitest lifts this above the imports, so modules that load electron get the stub.
vi.mock('electron', () => import('../../test/electron-stub'));

/**
 * credentialId 1 is the credential that beforeAll adds first; adding another before it would break
 * the cases that rely on this default.
 */
const VALID = {
  credentialId: 1,
  projectId: 'pages-blog',
  localPath: '/srv/dist',
  url: 'https://blog.example/a',
};
/**
 * The later spread wins, so a case names just the arguments in which it differs from VALID.
 */
const ask = <C extends RequestName>(channel: C, args: object = {}) => request(channel, { ...VALID, ...args });
/**
 * Returns the ID of the new credential, whose configuration is the working one with the given
 * fields replaced.
 */
const credentialWith = (config: object) =>
  addCredential(PAGES_CREDENTIAL.type, { ...PAGES_CREDENTIAL.config, ...config });

const logError = vi.spyOn(logger, 'error').mockImplementation(() => {});
let pages: PagesService;

// The database must be ready before a credential is stored, and the settings and the certificate
// authority must be in place before the first request goes out.
beforeAll(async () => {
  await database.init();
  credentialWith({});
  pages = await startPages();
  Object.assign(settings, pages.settings);
  globalAgent.options.ca = pages.caCert;
  registerPagesIpc();
});
beforeEach(() => {
  pages.reset();
  logError.mockClear();
});
afterAll(() => pages.stop());

// Cases with two wrong values fix the order of the checks: an empty projectId is not reported
// while the credential is missing. "k" padded to 101 characters is nearly all spaces, so the
// keyword's length must be measured before trimming. "C:\dist" gets past the path check and fails
// on env, whereas "C:/dist" is refused as a path.
test.each<[RequestName, object, string]>([
  ['edgeonePagesDeploy', { credentialId: null, projectId: '' }, '缺少参数 credentialId'],
  ['edgeonePagesProjectList', { offset: 10_001 }, 'offset 不能超过 10000'],
  ['edgeonePagesProjectList', { keyword: 'k'.padEnd(101) }, 'keyword 长度不能超过 100 个字符'],
  ['edgeonePagesDeploymentList', { projectId: ' ' }, '缺少参数 projectId'],
  ['edgeonePagesDeploymentList', { projectId: 'p'.repeat(65) }, 'projectId 长度不能超过 64 个字符'],
  ['edgeonePagesDeploy', { projectId: 'a_b', localPath: '' }, 'projectId 只能包含字母、数字和连字符'],
  ['edgeonePagesDeploy', { localPath: '' }, '缺少参数 localPath'],
  ['edgeonePagesDeploy', { localPath: ['/srv'] }, 'localPath 必须是字符串'],
  ['edgeonePagesDeploy', { localPath: '/srv/a..b' }, 'localPath 不能包含路径遍历字符'],
  ['edgeonePagesDeploy', { localPath: 'C:/dist' }, 'localPath 必须是有效的绝对路径'],
  ['edgeonePagesDeploy', { localPath: 'C:\\dist', env: 'preview' }, 'env 必须是 Production 或 Preview 之一'],
  ['edgeonePagesResolvePreviewUrl', { url: 'blog.example' }, 'url 格式无效'],
  ['edgeonePagesResolvePreviewUrl', { url: 'file:///etc/passwd' }, 'url 协议必须是 http 或 https'],
])('%s refuses %j without a request, a task or a log entry', async (channel, wrong, message) => {
  await expect(ask(channel, wrong)).rejects.toThrow(message);
  // One comparison covers all three lists, so a failure shows at once which of them was touched.
  expect([pages.calls, taskManager.getTasks(), logError.mock.calls]).toEqual([[], [], []]);
});

// "constructor" is a name that plain objects inherit, so a bare property lookup would find
// something for it. A token of one space counts as missing.
test.each([
  [{ region: '', apiToken: '' }, '缺少服务区域配置'],
  [{ apiToken: ' ' }, '缺少 API Token 配置'],
  [{ region: 'constructor' }, '不支持的服务区域: constructor'],
  [{ apiToken: 'expired' }, 'API Token 无效'],
])('a credential with %j is of no use', async (config, message) => {
  await expect(ask('edgeonePagesProjectList', { credentialId: credentialWith(config) })).rejects.toThrow(
    message,
  );
});

// An offset given as text or below zero becomes 0, and 10,000.5 is cut to 10,000, which is still
// within the limit. The whole call is compared, so a Filters field sent for the blank keyword
// would fail the first case.
test.each([
  [{ offset: '10', keyword: '  ' }, { Offset: 0 }],
  [{ offset: -5 }, { Offset: 0 }],
  [
    { offset: 10_000.5, keyword: ' 博客 ' },
    { Offset: 10_000, Filters: [{ Name: 'Name', Values: ['博客'] }] },
  ],
])('the projects for %j are asked of the credential’s site', async (query, fields) => {
  await ask('edgeonePagesProjectList', { ...query, credentialId: credentialWith({ region: ' global ' }) });
  expect(pages.calls).toEqual([
    { site: 'global', Action: 'DescribePagesProjects', Limit: 10, OrderBy: 'CreatedOn', ...fields },
  ]);
});

test('projects come with their latest deployment, the history with the newest five', async () => {
  const blog = pages.account.add('blog', { CustomDomains: [{ Domain: 'example.com', Status: 'Pass' }] });
  pages.account.add('new', { CustomDomains: null });
  // Six deployments with costs 1 to 6 are one more than the history holds, so the oldest, with
  // cost 1, has to drop out.
  for (let BuildCost = 1; BuildCost <= 6; BuildCost++) pages.account.addDeployment(blog, { BuildCost });

  expect(await ask('edgeonePagesProjectList')).toMatchObject({
    totalCount: 2,
    projects: [
      {
        projectId: 'pages-blog',
        customDomains: [{ domain: 'example.com', status: 'Pass' }],
        deployment: { previewUrl: blog.deployments[0]!.PreviewUrl },
      },
      { name: 'new', customDomains: [], deployment: null },
    ],
  });
  // The spaces around the ID show that it is trimmed before use.
  const history = await ask('edgeonePagesDeploymentList', { projectId: ' pages-blog ' });
  expect(history.map(({ buildCost }) => buildCost)).toEqual([6, 5, 4, 3, 2]);
  expect(pages.calls.at(-1)).toMatchObject({ OrderBy: 'CreatedOn', Order: 'Desc' });
});

test('the token of a preview is asked for without the scheme, which the link keeps', async () => {
  // The service's token repeats the text it was asked for, so the expected link proves both
  // halves: no scheme in the token, but one at the front.
  expect(await ask('edgeonePagesResolvePreviewUrl')).toBe(
    'https://blog.example/a?eo_token=token-for-blog.example/a&eo_time=1800000000',
  );
});

test.each<[RequestName, string, object, string]>([
  ['edgeonePagesProjectList', '获取EdgeOne Pages项目列表', { refuse: '账号欠费' }, '账号欠费'],
  [
    'edgeonePagesProjectList',
    '获取EdgeOne Pages项目列表',
    { cut: true },
    '请求 EdgeOne Pages 失败: 连接中断（aborted）',
  ],
  [
    'edgeonePagesDeploymentList',
    '获取Pages部署记录',
    { missing: true },
    'Pages API 请求失败 (502): Bad Gateway',
  ],
  [
    'edgeonePagesDeploymentList',
    '获取Pages部署记录',
    { missing: true, cut: true },
    'Pages API 请求失败 (502): ',
  ],
  [
    'edgeonePagesResolvePreviewUrl',
    '解析预览URL',
    { refuse: '域名不存在' },
    '获取加密 Token 失败: 域名不存在',
  ],
])('a failure of %s is logged as %s and passed on (%j)', async (channel, title, fault, message) => {
  pages.faults.set('/', fault);
  await expect(ask(channel)).rejects.toThrow(message);
  // toThrow accepts a message that merely contains the text, while this comparison is exact. It is
  // what proves that nothing follows "(502): " when the body is cut off.
  expect(logError.mock.calls).toEqual([[title, message]]);
});

// The code must be the number 0, as the text "0" is an error. Even with 0, an Error inside the
// response counts as a refusal, and a reply without data ends at the token check of
// resolvePreviewUrl.
test.each([
  ['<html>', '请求 EdgeOne Pages 失败: 应答无法识别'],
  ['{"Code":"0"}', 'Pages API 错误 (Code: 0)'],
  ['{"Code":0,"Data":{"Response":{"Error":{"Code":"LimitExceeded"}}}}', '获取加密 Token 失败: LimitExceeded'],
  ['{"Code":0}', '获取加密 Token 失败: 应答中没有 Token'],
])('the reply %s is no success', async (body, message) => {
  pages.replies.set('DescribePagesEncipherToken', body);
  await expect(ask('edgeonePagesResolvePreviewUrl')).rejects.toThrow(message);
});
