/*
 * Lists page visits as tuples and replays one of them in a browser. A visit opens the path, picks
 * its choices in the page's selects and then waits for a text that proves the data has come.
 * Choices are matched to selects by position, so their order in a tuple must follow the order of
 * the selects on the page. Adding a page takes a path and a text that appears once its data is
 * there.
 */
import type { Page } from 'playwright-core';
import { controlsOf } from './controls';

/** The path, a text that the page shows once its data has come, and what is chosen in its first selects before that. */
export type PageVisit = [path: string, shows: string | RegExp, ...choices: string[]];

/** Every page of the main window, as the trial console has it. */
export const EVERY_PAGE: PageVisit[] = [
  ['/dashboard/overview', '试用监控节点 (902)'],
  ['/dashboard/resource', 'AMD EPYC'],
  ['/dashboard/eo', /[1-9].* [MG]B/, '腾讯云'],
  ['/dashboard/web-chart', 'Top URL', '901'],
  ['/dashboard/cluster', '共 23 条数据'],
  ['/dashboard/probe', '可用率', '901', '官网首页'],
  ['/website/site', 'example.com'],
  ['/website/site/edit', '绑定域名', '901', 'example.com'],
  ['/website/cert', 'example.com'],
  ['/env/php', 'php-blog'],
  ['/env/nodejs', 'nodejs-shop'],
  ['/env/bun', 'bun-hooks'],
  ['/env/python', 'python-reports'],
  ['/env/go', 'golang-gateway'],
  ['/env/java', 'java-orders'],
  ['/env/binary', 'binary-worker'],
  ['/database/mysql', 'shop'],
  ['/database/postgres', 'orders'],
  ['/database/redis', '95.0%'],
  ['/app', 'WordPress'],
  ['/node/container', 'mysql:8.4'],
  ['/node/container-editor', 'kvr-network（默认）'],
  ['/node/image', 'nginx'],
  ['/node/network', '172.17.0.0/16'],
  ['/node/volume', 'shared-uploads'],
  ['/cloud', '通用云工具'],
  ['/cloud/credential', '阿里云密钥'],
  ['/cloud/ai-chat', '模拟模型'],
  ['/cloud/s3', '说明.md'],
  ['/cloud/sftp', '说明.md', '试用文件夹'],
  ['/cloud/webdav', '说明.md'],
  ['/cloud/panels', '内网测试机'],
  ['/cloud/dnspod', '203.0.113.10', '腾讯云', 'example.com'],
  ['/cloud/aliyun-dns', '203.0.113.10', '阿里云', 'example.com'],
  ['/cloud/rainyun-dns', '203.0.113.10', '雨云', 'example.com'],
  ['/cloud/rainyun-servers', '游戏服', '雨云'],
  ['/cloud/eo', 'example.org', '腾讯云'],
  ['/cloud/eo-pages', 'landing', '静态站点'],
  ['/system/file', 'golang-gateway'],
  ['/virt/overview', 'AMD EPYC'],
  ['/virt/instances', 'staging'],
  ['/virt/create', 'Debian'],
  ['/system/process', 'mysqld'],
  ['/system/relayline', '试用后台'],
  ['/system/firewall', '8000:8100'],
  ['/system/backup', 'mysql8'],
  ['/system/probe-task', '官网首页'],
  ['/cluster/l2', '877'],
  ['/cluster/l2-deploy', '试用套件节点'],
  ['/cluster/certs', 'example.com'],
  ['/cluster/dnsswitch', '203.0.113.21'],
  ['/cluster/site', 'example.com'],
  ['/cluster/site/edit', '静态内容', 'example.com'],
  ['/node/list', '试用监控节点'],
  ['/tasks/queue', '请选择一个任务查看详情'],
  // Empty at midnight.
  ['/logs/system', /^(凭据管理|暂无日志)$/],
  ['/downloads', '暂无下载任务'],
  ['/system/settings', '多端协同'],
  ['/about', '开源致谢'],
];

/** Opens a page and waits until it has its data. */
export async function see(page: Page, [path, shows, ...choices]: PageVisit): Promise<void> {
  // Navigation goes through the shared controls; the waiting for data is done by the last line of
  // this function.
  await controlsOf(page).visit(path);
  const main = page.locator('main');
  for (const [index, choice] of choices.entries()) {
    // The n-th choice goes to the n-th select inside main: for /dashboard/probe, '901' is picked
    // in the first and '官网首页' in the second. Excluding the disabled wrapper makes the click wait
    // until the select can be used, for instance when it depends on the choice before.
    await main.locator('.el-select').nth(index).locator('.el-select__wrapper:not(.is-disabled)').click();
    // Looked up on the whole page, because Element Plus by default renders its dropdowns outside
    // the select. A string name also matches as a part of a longer one, hence the first match.
    const option = page.getByRole('option', { name: choice }).first();
    await option.click();
    // Until the dropdown has closed, its options could be mistaken for those of the next select.
    await option.waitFor({ state: 'hidden' });
  }
  // Hidden elements may hold the same text, and several visible ones may match; one visible match
  // is enough.
  await main.getByText(shows).filter({ visible: true }).first().waitFor();
}
