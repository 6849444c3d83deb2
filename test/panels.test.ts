/*
 * Drives one app and two panels, `plain` with the default settings and `secure` with https, an
 * entrance and MFA. The tests share this state and depend on their order: the first needs an app
 * with no panel credential, the second creates the three that later tests open by card name, and
 * the last reads the log and the sessions that the others left. A test that runs alone may
 * therefore find no card to click.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { startPanel, type Panel } from './peers/panel/panel';

let app: App;
let plain: Panel;
let secure: Panel;

const card = (name: string) => app.page.getByRole('article', { name, exact: true });
/**
 * The slash closes the origin, so that port 4100 does not also match 41000.
 */
const pageOf = ({ origin }: Panel) => app.window(new RegExp(`^${origin}/`));
const showsHeading = async (panel: Panel, name: string) =>
  (await pageOf(panel)).getByRole('heading', { name }).waitFor();

beforeAll(async () => {
  [app, plain, secure] = await Promise.all([
    openApp(),
    startPanel(),
    startPanel({ https: true, entrance: 'door', mfaSecret: 'TZQPLHVC5KGDWM2JRBXF6NSYAI' }),
  ]);
});
afterAll(() => Promise.all([app.close(), plain.stop(), secure.stop()]));

test("the credential form tries the login and shows the panel's answer", async () => {
  const { page } = app;
  await app.visit('/cloud/panels');
  await app.shows('暂无该类型的凭证，请先在凭证管理中添加');
  await app.button('凭证管理').click();
  await app.button('添加凭证').first().click();
  await app.choose('类型', '1Panel 面板 (v2)');
  await page.getByLabel('面板地址').fill(plain.origin);
  await page.getByLabel('账号').fill(plain.config.username);
  await page.getByLabel('密码', { exact: true }).fill('wrong');
  await app.button('测试连接').click();
  await app.shows('登录失败: 用户名或密码错误');
  plain.forgetFailures();

  await page.getByLabel('密码', { exact: true }).fill(plain.config.password);
  await app.button('测试连接').click();
  await app.shows('连接成功');
});

test('a panel opens logged in, and a second open reloads its tab', async () => {
  for (const credential of [
    plain.credential('明文'),
    secure.credential('自签'),
    secure.credential('无密钥', { mfaSecret: '' }),
  ])
    await app.page.evaluate((given) => api.credentialCreate(given), credential);
  await app.visit('/cloud/panels');
  await button(card('明文'), '打开面板').click();
  await card('明文').getByText('自动登录成功').waitFor();
  await showsHeading(plain, '概览');

  // The first load must be over by now, or its event could pass for that of the second open.
  await (await pageOf(plain)).waitForLoadState();
  plain.sessions.clear();
  // Listens before the click, as a load that ends early would otherwise go unseen.
  const reloaded = (await pageOf(plain)).waitForEvent('load');
  await button(card('明文'), '打开面板').click();
  await reloaded;
  await showsHeading(plain, '概览');
  expect(await (await app.window(/#\/browser$/)).getByRole('tab').count()).toBe(1);
});

test.each([20, 110, 150])('a panel that answers after %i ms opens logged in', async (latency) => {
  // At 20 ms the panel has no entrance; at 110 and 150 ms it has one.
  const slow = await startPanel({ latency, entrance: latency > 100 ? 'door' : '' });
  onTestFinished(() => slow.stop());
  const name = `慢 ${latency}`;
  await app.page.evaluate((given) => api.credentialCreate(given), slow.credential(name));
  await app.visit('/cloud/panels');
  await button(card(name), '打开面板').click();
  await showsHeading(slow, '概览');
});

test('a self-signed panel opens at its login page after a failed login, and logged in after a good one', async () => {
  await button(card('无密钥'), '打开面板').click();
  await app.shows('自动登录失败：面板已开启 MFA，请填写 MFA 密钥，已打开面板可手动登录');
  await card('无密钥').getByTitle('面板已开启 MFA，请填写 MFA 密钥').waitFor();
  await showsHeading(secure, '请登录');

  await button(card('自签'), '打开面板').click();
  await showsHeading(secure, '概览');
});

test('on one host, each panel opens under its own login or none', async () => {
  await button(card('无密钥'), '打开面板').click();
  await showsHeading(secure, '请登录');
  await button(card('自签'), '打开面板').click();
  await showsHeading(secure, '概览');
  // The browser lets no cookie of a plain page replace a secure one.
  await button(card('明文'), '打开面板').click();
  await card('明文').getByText('自动登录成功').waitFor();
  await showsHeading(plain, '概览');
});

test("a stranger's certificate gets no request, from the login or from the browser", async () => {
  await secure.changeCertificate();
  // Empties the list in place, so the check at the end sees just what arrives after the change of
  // certificate.
  secure.requests.length = 0;
  const refused = (await pageOf(secure)).waitForEvent('requestfailed');
  await button(card('自签'), '打开面板').click();
  await card('自签').getByTitle('的证书已改变，登录已中止').waitFor();
  // The browser's own attempt must have failed before the list is compared, or a late request
  // would escape the check.
  await refused;
  expect(secure.requests).toEqual([]);
});

test('the log holds no password, secret or cookie', () => {
  const log = JSON.stringify(app.log());
  // Shows that the log does cover the logins; without this, an empty log would pass the checks
  // below.
  expect(log).toContain('cookie 注入校验 psession: OK');
  const cookies = [...plain.sessions, ...secure.sessions].flat();
  // The trimmed password is also part of the untrimmed one, so the search finds both forms.
  for (const secret of [secure.config.password.trim(), secure.config.mfaSecret, ...cookies])
    expect(log).not.toContain(secret);
});
