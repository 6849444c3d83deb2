/*
 * Adds five fixed probes to a node through the `api` object of the console page, each switched on
 * and with a timeout of 5.
 */
import type { Page } from 'playwright-core';

const SAMPLE_PROBES = [
  { name: '官网首页', type: 'http', target: 'https://www.example.com/health', expect: '200', interval: 60 },
  { name: '主数据库', type: 'tcp', target: '192.0.2.10:3306', expect: '', interval: 30 },
  { name: '域名解析', type: 'dns', target: 'example.com', expect: '192.0.2.1', interval: 300 },
  { name: '商城证书', type: 'tls_cert', target: 'shop.example.com:443', expect: '14', interval: 3600 },
  { name: '旧版接口', type: 'tcp', target: 'down.example.com:8080', expect: '', interval: 60 },
].map((probe) => ({ ...probe, timeout: 5, enabled: true }));

/** Gives a node a probe of each kind, and one that fails. */
export async function addSampleProbes(page: Page, nodeId: number): Promise<void> {
  // The inner function runs in the browser and cannot see this scope, so its values go in as an
  // argument. Waiting for each call keeps the list's order.
  for (const body of SAMPLE_PROBES)
    await page.evaluate(
      ({ nodeId, body }) => api.transportHttp(nodeId, { method: 'POST', path: '/probe/tasks', body }),
      { nodeId, body },
    );
}
