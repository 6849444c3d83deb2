/*
 * Checks the address that a log analysis is asked under and the texts its failures end in. The
 * transport is faked, so both functions run down to the request and back.
 */
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { fetchAnalysis, listLogFiles, type ReportQuery } from './api';

const transportHttp = vi.fn();
stubApi({ transportHttp });

const reply = (status: number, body: unknown) => async () => ({ status, headers: {}, body });
const QUERY: ReportQuery = { nodeId: '1', file: '', domain: '', day: '', granularity: 'hour', hour: 14 };

// The hour is sent with minutes, even when it is 0, and left out with hours. Special characters
// are encoded: the space becomes +, the & becomes %26.
test.each<[Partial<ReportQuery>, string]>([
  [{}, 'file=access.log&granularity=hour'],
  [
    { file: 'a b&c.log', domain: '*.example.com', day: '12/26', granularity: 'minute', hour: 0 },
    'file=a+b%26c.log&day=12%2F26&domain=*.example.com&granularity=minute&hour=0',
  ],
])('%j asks for %s', async (choices, search) => {
  // Status 500 with a successful body must still count as an answer.
  transportHttp.mockImplementation(reply(500, { success: true, data: {} }));
  expect(await fetchAnalysis({ ...QUERY, ...choices })).toBeDefined();
  expect(transportHttp.mock.lastCall).toMatchObject([1, { path: `/caddy/log/analysis?${search}` }]);
});

// Each row holds the outcome, then what the analysis and the file list make of it. A 502 fails
// despite its successful body.
test.each([
  [reply(502, { success: true, data: [] }), '被控连接失败，请稍后重试', '被控连接失败，请检查节点是否在线'],
  [reply(404, btoa('404 page not found')), '获取数据失败', '获取文件列表失败: HTTP 404'],
  [reply(500, { success: false, message: '日志不可读' }), '日志不可读', []],
  [
    () => Promise.reject(new Error('请求节点 1 超时')),
    '请求节点 1 超时',
    '获取文件列表失败: 请求节点 1 超时',
  ],
])(
  'a failure is told in Chinese, but a refused file list is only empty: case %#',
  async (outcome, report, files) => {
    transportHttp.mockImplementation(outcome);
    // Turns a rejection into its text, so failures and the empty list compare alike.
    const message = (error: Error) => error.message;
    expect(await fetchAnalysis(QUERY).catch(message)).toBe(report);
    expect(await listLogFiles('1').catch(message)).toEqual(files);
  },
);
