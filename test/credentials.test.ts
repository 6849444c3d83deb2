/*
 * Fills in the credential forms of a running app and compares them with what ends up in its
 * database file. The helpers build on each other: one reads the focus, one presses Tab until a
 * wanted control has it, and typing, choosing and activating start from there. The first test
 * creates one credential for each row of a table, and the later tests rename, edit, delete or push
 * those same entries, so the order of the tests matters. The last test also starts an L2 master in
 * the fleet and looks at the calls it received.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import initSqlJs from 'sql.js';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  await page.getByText('云端资源').click();
  await page.getByText('凭证管理').click();
  // The list must start empty, since the first test compares the whole table with its own entries.
  await page.getByText('暂无凭证').waitFor();
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/** What stands in the database file. */
async function stored() {
  const { Database } = await initSqlJs();
  // Loads a copy of the file into memory, so the app's own file is not touched. Each call reads
  // anew, which lets callers poll for a write that comes later.
  const database = new Database(readFileSync(join(app.data, 'kvr.db')));
  const [rows] = database.exec('SELECT name, type, enabled, config FROM credentials ORDER BY id');
  database.close();
  // An empty table yields no result set at all, hence the fallback to an empty list.
  return (rows?.values ?? []).map(([name, type, enabled, config]) => ({ name, type, enabled, config }));
}

const press = (key: string) => page.keyboard.press(key);

/** What a screen reader says of the control that has the focus. */
const focused = () =>
  page.evaluate(() => {
    const control = document.activeElement as HTMLInputElement;
    // The first that exists counts: aria-label, then the text of the label, then the control's own
    // text.
    const name = control.ariaLabel ?? control.labels?.[0]?.textContent ?? control.textContent;
    // The circle tells the radio button 密码 from the input field 密码.
    return `${control.type === 'radio' ? '○' : ''}${name?.trim()}`;
  });
/**
 * Looks before it presses, so a control that already has the focus is kept. It only goes forward:
 * a field further up is reached when the focus comes round again. After 60 controls it fails and
 * names those it passed.
 */
async function tabTo(name: string) {
  const passed = [];
  while (passed.length < 60) {
    const here = await focused();
    if (here === name) return;
    passed.push(here);
    await press('Tab');
  }
  throw new Error(`Tab never reaches "${name}", only ${passed.join(', ')}`);
}
/**
 * In an open list the focus stays on the select, and aria-activedescendant holds the id of the
 * option that the arrow keys have reached. Without one the result matches no option.
 */
const marked = () =>
  page.evaluate(() => {
    const option = document.activeElement?.getAttribute('aria-activedescendant');
    return option && document.getElementById(option)?.textContent;
  });
async function choose(name: string, option: string) {
  await activate(name);
  for (let steps = 0; (await marked()) !== option; steps++) {
    // Ends the search when the option is missing, as the loop would otherwise run on for good.
    if (steps > 20) throw new Error(`The arrow keys never reach "${option}"`);
    await press('ArrowDown');
  }
  await press('Enter');
}
async function type(texts: Record<string, string>) {
  for (const [field, text] of Object.entries(texts)) {
    await tabTo(field);
    // Inserted at once, without single key presses. Tab selects what an input holds, so the text
    // replaces it, but in a field that already had the focus it goes in at the cursor.
    await page.keyboard.insertText(text);
  }
}
async function activate(name: string) {
  await tabTo(name);
  await press('Enter');
}

/**
 * The keys are the labels of the fields, in the order in which Tab reaches them.
 */
const SSH = { 主机地址: '10.0.0.1', 用户名: 'root' };
/** Name, type and what is stored, after what is done with the form. */
const CREDENTIALS: [option: string, type: string, config: object, fill: () => Promise<void>][] = [
  [
    '通用SSH',
    'ssh',
    { host: '10.0.0.1', port: 22, username: 'root', authMethod: 'password', password: 'secret' },
    () => type({ ...SSH, 密码: 'secret' }),
  ],
  [
    '仅SSH终端',
    'ssh-terminal',
    { host: '10.0.0.1', port: 22, username: 'root', authMethod: 'key', privateKey: 'BEGIN\nEND' },
    async () => {
      await type(SSH);
      await tabTo('○密码');
      // The arrow moves the choice within the radio group from password to key, so the stored
      // entry has a privateKey and no password.
      await press('ArrowRight');
      await type({ 私钥: 'BEGIN\nEND' });
    },
  ],
  [
    '仅SFTP',
    'ssh-sftp',
    { host: '10.0.0.1', port: 2223, username: 'root', authMethod: 'password', password: 'secret' },
    async () => {
      // Overriding a spread key keeps its place, so the address is still typed first. Its port
      // moves to the port field, and one ArrowUp turns 2222 into 2223.
      await type({ ...SSH, 主机地址: '10.0.0.1:2222', 密码: 'secret' });
      await tabTo('端口');
      await press('ArrowUp');
    },
  ],
  [
    '腾讯云密钥',
    'tencent-key',
    { secretId: 'id', secretKey: 'key' },
    () => type({ SecretId: 'id', SecretKey: 'key' }),
  ],
  [
    '阿里云密钥',
    'aliyun-key',
    { accessKeyId: 'id', accessKeySecret: 'key' },
    () => type({ AccessKeyId: 'id', AccessKeySecret: 'key' }),
  ],
  ['雨云密钥', 'rainyun-key', { apiKey: 'key' }, () => type({ 'API Key': 'key' })],
  [
    'S3对象存储',
    's3',
    {
      endpoint: 'https://s3',
      region: 'us-east-1',
      accessKeyId: 'id',
      secretAccessKey: 'key',
      bucket: 'b',
      forcePathStyle: true,
    },
    async () => {
      await type({
        'Endpoint（服务地址）': 'https://s3',
        'Access Key ID（访问密钥 ID）': 'id',
        'Secret Access Key（访问密钥）': 'key',
        'Bucket（存储桶名称）': 'b',
      });
      // The switch for the path style can be reached only after this section is unfolded. The
      // region is left alone and stored as us-east-1.
      await activate('高级设置一般无需修改');
      await tabTo('强制路径风格');
      await press('Space');
    },
  ],
  [
    'WebDAV',
    'webdav',
    { url: 'https://dav', username: 'u', password: 'p' },
    () => type({ 服务地址: 'https://dav', 用户名: 'u', 密码: 'p' }),
  ],
  [
    'EdgeOne Pages密钥',
    'edgeone-pages-token',
    { region: 'global', apiToken: 'token' },
    async () => {
      await choose('服务区域', '国际站（pages-api.edgeone.ai）');
      await type({ 'API Token': 'token' });
    },
  ],
  [
    'AI 大模型 (OpenAI协议)',
    'ai-openai',
    {
      baseUrl: 'https://api.deepseek.com',
      apiKey: 'key',
      model: 'deepseek-v4-pro',
      maxTokens: 131072,
      temperature: 0.8,
      multimodal: false,
    },
    async () => {
      await type({ 'API Key': 'key', 模型名称: 'mine' });
      // The preset replaces the model name typed just before, but leaves the API key.
      await choose('快速预设', 'DeepSeek deepseek-v4-pro');
      await tabTo('温度');
      await press('ArrowRight');
    },
  ],
  [
    '联网搜索',
    'ai-web-search',
    { provider: 'aliyun', apiKey: 'key', baseUrl: 'search.a' },
    async () => {
      await choose('服务商', '阿里云 AI 搜索');
      // Pasted values are tidied: the domain is stored as search.a without scheme and slash, and
      // the key loses the label in front of it.
      await type({ 'API 域名': 'https://search.a/', 'API Key': 'API Key: key' });
    },
  ],
  [
    '1Panel 面板 (v2)',
    'panel-1panel-v2',
    {
      https: true,
      selfSigned: false,
      host: '10.0.0.1',
      port: 8443,
      entrance: 'in',
      username: 'admin',
      password: 'p ',
      mfaSecret: '',
    },
    () => type({ 面板地址: 'https://10.0.0.1:8443/in', 账号: 'admin', 密码: 'p ' }),
  ],
];

// Walking through twelve forms by Tab takes far longer than an ordinary test.
test('every type of credential is created with the keyboard alone', { timeout: 180_000 }, async () => {
  for (const [option, , , fill] of CREDENTIALS) {
    await activate('添加凭证');
    await page.getByRole('dialog', { name: '添加凭证' }).waitFor();
    // The option serves as the name too, and later tests find their rows by it.
    await type({ 名称: option });
    // Comes before the fill, because the type decides which fields the form has.
    await choose('类型', option);
    await fill();
    await activate('添加');
    await page.getByRole('dialog', { name: '添加凭证' }).waitFor({ state: 'hidden' });
  }
  // The configurations are compared as JSON text, so the order of the keys in the table counts as
  // well. The password "p " must keep its space.
  await expect
    .poll(stored)
    .toEqual(
      CREDENTIALS.map(([name, type, config]) => ({ name, type, enabled: 1, config: JSON.stringify(config) })),
    );
});

/**
 * Matches a part of the row's text, because the name of a row covers all its cells.
 */
const row = (name: string) => page.getByRole('row', { name });

test('what is wrong is said beside its field, and nothing that was typed is lost', async () => {
  const before = await stored();
  await app.button('添加凭证').click();
  // A name of spaces alone counts as missing.
  await type({ 名称: ' ' });
  await press('Enter');
  await app.shows('请输入凭证名称');
  await app.shows('请选择凭证类型');
  await type({ 名称: '跳板机' });
  await choose('类型', '通用SSH');
  await type({ 主机地址: '10.0.0.1:2' });
  await page.getByLabel('主机地址').evaluate((field) => {
    // So does the browser when another program comes to the front.
    document.hasFocus = () => false;
    field.dispatchEvent(new Event('change'));
    // Removes the replacement from the document itself, so that the browser's own method answers
    // again.
    Reflect.deleteProperty(document, 'hasFocus');
  });
  await page.keyboard.insertText('2');
  await type({ 端口: '70000' });
  await press('Enter');
  await app.shows('端口范围 1~65535');
  expect(await page.getByLabel('端口').inputValue()).toBe('70000');
  expect(await page.getByLabel('主机地址').inputValue()).toBe('10.0.0.1');
  expect(await focused()).toBe('端口');
  // Nothing of the rejected form was written.
  expect(await stored()).toEqual(before);
  await press('Escape');
  await app.dialog('添加凭证').waitFor({ state: 'hidden' });
});

test('an edit replaces the name or the whole configuration and shows nothing of the old one', async () => {
  await row('仅SFTP').getByRole('button', { name: '编辑' }).click();
  expect(await page.getByLabel('主机地址').inputValue()).toBe('');
  // A name alone can be saved while the other fields stay empty.
  await type({ 名称: '备份机' });
  await press('Enter');
  await app.shows('保存成功');
  await row('备份机').waitFor();
  // The address comes last, so Enter submits it straight from its field. It must still lose its
  // scheme, give up port 2222 and have its host turned into Punycode.
  await type({ 用户名: 'ops', 密码: 'new', 主机地址: 'https://例子.测试:2222' });
  await press('Enter');
  const host = 'xn--fsqu00a.xn--0zwm56d';
  const config = { host, port: 2222, username: 'ops', authMethod: 'password', password: 'new' };
  await expect
    .poll(async () => (await stored())[2])
    .toMatchObject({ name: '备份机', config: JSON.stringify(config) });
  await app.button('保存配置').click();
  // The first save already took everything over, so a second one has nothing to send.
  await app.shows('配置没有变化');
  await press('Escape');

  await row('备份机').getByRole('switch').press('Space');
  await app.shows('已禁用');
  await expect
    .poll(async () => (await stored())[2])
    .toMatchObject({ enabled: 0, config: JSON.stringify(config) });
  await row('备份机').getByRole('button', { name: '删除' }).click();
  await app.button('确定').click();
  await app.shows('删除成功');
  await row('备份机').waitFor({ state: 'detached' });
});

test('a new key for a storage says that nodes need it again, and takes the bucket out of the address', async () => {
  await row('S3对象存储').getByRole('button', { name: '编辑' }).click();
  await type({ 名称: '备份桶' });
  await press('Enter');
  await row('备份桶').waitFor();
  const reminder = '如果有节点用该凭证备份，请在“定时备份”的“S3 配置”中重新“提交到被控”，否则备份会失败';
  // The new name alone must not bring up the reminder, which concerns the keys.
  expect(await page.getByText(reminder).count()).toBe(0);
  await type({
    'Endpoint（服务地址）': 'https://1f2e.r2.cloudflarestorage.com/media',
    'Access Key ID（访问密钥 ID）': 'id',
    'Secret Access Key（访问密钥）': 'new',
    'Bucket（存储桶名称）': 'media',
  });
  // Both messages are awaited from before the key press, so neither can come and go unseen.
  await Promise.all([
    app.shows('Endpoint 不需要包含存储桶，已改为 https://1f2e.r2.cloudflarestorage.com'),
    app.shows(reminder),
    press('Enter'),
  ]);
  expect(await page.getByLabel('Endpoint').inputValue()).toBe('https://1f2e.r2.cloudflarestorage.com');
  const { config } = (await stored()).find(({ name }) => name === '备份桶')!;
  expect(config).toContain('"endpoint":"https://1f2e.r2.cloudflarestorage.com"');
  await press('Escape');
});

test('a DNS key reaches the L2 master, a refusal is one, and a late answer closes no other dialog', async () => {
  const open = (name: string) => row(name).getByRole('button', { name: '同步L2' }).click();
  const push = () => app.button('确认同步').click();
  await open('腾讯云密钥');
  await push();
  await app.shows('未配置 L2 主控，请先在设置中配置');
  const master = await fleet.startL2();
  // The refusal comes with status 200, so the app has to read the answer itself to notice it.
  master.faults.set('/credential', { refuse: '密钥无效', status: 200 });
  // The dialog is not opened again: it must have survived the failed attempt.
  await push();
  await app.shows('密钥无效');

  const late = master.faults.hold('/credential');
  await push();
  await app.button('取消').click();
  // The answer to the first push now arrives while the dialog of another credential is open.
  await open('阿里云密钥');
  await late.release();
  await app.shows('凭证已同步到 L2 辅助主控');
  master.faults.clear();
  // Works only if the late answer has left this dialog open.
  await push();
  await app.dialog('同步凭证到 L2 辅助主控').waitFor({ state: 'hidden' });
  // The last two calls are the cancelled push, which reached the master all the same, and the one
  // after it. The refused one came earlier.
  expect(master.calls.slice(-2).map(({ body }) => body)).toMatchObject([
    { provider: 'tencent', config: { secretId: 'id', secretKey: 'key' } },
    { provider: 'aliyun', config: { accessKeyId: 'id', accessKeySecret: 'key' } },
  ]);

  await row('腾讯云密钥').getByRole('button', { name: '编辑' }).click();
  await type({ SecretId: 'id', SecretKey: 'new' });
  await Promise.all([
    app.shows('如果 L2 辅助主控有该凭证，请重新“同步L2”，否则证书无法续期'),
    press('Enter'),
  ]);
  await press('Escape');
});
