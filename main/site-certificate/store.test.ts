import { execFileSync } from 'node:child_process';
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { enableEncryption } from '../safe/switch';
import { registerCertificateIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../secrets/machine', () => ({ getMachineUUID: () => 'machine' }));

function madeByOpenssl(subject: string, alternativeNames?: string) {
  const extension = alternativeNames ? ['-addext', `subjectAltName=${alternativeNames}`] : [];
  const args = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout -'.split(' ');
  const output = execFileSync('openssl', [...args, '-subj', subject, ...extension], { stdio: 'pipe' });
  const [key, pem] = String(output).match(/-----BEGIN[^]+?END [A-Z ]+-----/g)!;
  return { key, pem: pem! };
}

const shop = madeByOpenssl(
  '/C=CN/O=Shop/CN=b.test',
  'DNS:a.test,email:a@a.test,DNS:b.test,IP:10.0.0.1,DNS:*.a.test',
);
const nameless = madeByOpenssl('/O=Nameless');
const create = (fields: object = {}) => request('certificateCreate', { name: '商城', ...shop, ...fields });
const logInfo = vi.spyOn(logger, 'info');
const logError = vi.spyOn(logger, 'error');

beforeAll(async () => {
  await database.init();
  registerCertificateIpc();
});
beforeEach(() => database.run('DELETE FROM certificates'));

test('a chain is stored whole and described by its first certificate', async () => {
  const pem = `${shop.pem}\n${nameless.pem}`;
  const record = await create({ name: ' 商城 ', pem: `\n${pem}\n` });
  expect(record).toMatchObject({
    name: '商城',
    pem,
    key: shop.key,
    domains: '["b.test","a.test","10.0.0.1","*.a.test"]',
    issuer: 'C=CN\nO=Shop\nCN=b.test',
    expiresAt: new Date(new X509Certificate(pem).validTo).toLocaleString('sv'),
  });

  const later = await create({ name: '无名', pem: nameless.pem });
  expect(later.domains).toBe('[]');
  const listed = await request('certificateSimpleList');
  expect(listed.map(({ id }) => id)).toEqual([later.id, record.id]);
  expect(JSON.stringify(listed)).not.toContain('BEGIN');

  expect(await request('certificateDetail', String(record.id))).toEqual(record);
  await request('certificateDelete', record.id);
  await expect(request('certificateDelete', record.id)).rejects.toThrow('未找到指定 id 的证书');
});

test('the second reader takes a text that has lost its line breaks', async () => {
  const { domains, expiresAt } = await create();
  expect(await create({ pem: shop.pem.replaceAll('\n', ' ') })).toMatchObject({
    domains,
    expiresAt,
    issuer: 'Shop, b.test',
  });
});

test('a name that is taken gets a suffix, also when both arrive at once', async () => {
  const name = 'a'.repeat(64);
  const [first, second] = await Promise.all([create({ name }), create({ name })]);
  expect([first.name, second.name]).toEqual([name, expect.stringMatching(/^a{64}-[0-9a-f]{8}$/)]);
  expect(logInfo).toHaveBeenLastCalledWith(
    '证书管理',
    `创建证书成功: id=${second.id}, name="${second.name}"`,
  );
  expect((await create({ name: name.toUpperCase() })).name).toHaveLength(64);
});

test.each([
  [{ name: 7 }, '缺少参数 name'],
  [{ name: ' ' }, 'name 不能为空'],
  [{ name: 'a'.repeat(65) }, 'name 长度不能超过 64'],
  [{ pem: shop.key }, 'pem 格式不合法，缺少 BEGIN CERTIFICATE 标记'],
  [{ key: '-----BEGIN ENCRYPTED PRIVATE KEY-----' }, 'key 格式不合法，缺少有效的私钥标记'],
  [{ pem: shop.pem.slice(0, 200) }, '证书解析失败: 证书内容不完整'],
  [{ pem: shop.pem.replace(/\n.{64}/, '') }, '证书解析失败: 证书内容已损坏'],
])('upload %# is refused, logged and not stored', async (fields, message) => {
  await expect(create(fields)).rejects.toThrow(message);
  expect(logError).toHaveBeenLastCalledWith('证书管理', expect.stringContaining(`创建证书失败: ${message}`));
  expect(await request('certificateSimpleList')).toEqual([]);
});

test.each([
  [undefined, '缺少参数 id'],
  [0, 'id 必须为正整数'],
  ['1 OR 1', 'id 必须为正整数'],
])('the id %j is refused', (id, message) =>
  expect(request('certificateDetail', id)).rejects.toThrow(message),
);

test.each([
  ['*.example.com', 'DNS:*.example.com'],
  ['192.168.1.10', 'IP Address:192.168.1.10'],
  ['[::1]', 'IP Address:0:0:0:0:0:0:0:1'],
])('a self-signed certificate for %s names it and fits its key', async (host, alternativeName) => {
  const { pem, key, issuer } = await request('certificateSelfSigned', { name: '自签', host, days: '90' });
  const certificate = new X509Certificate(pem);
  expect(certificate.subjectAltName).toBe(alternativeName);
  expect(issuer).toBe(`CN=${host.replace(/[[\]]/g, '')}\nO=Self-Signed`);
  expect(certificate.checkPrivateKey(createPrivateKey(key))).toBe(true);
  expect(certificate.verify(certificate.publicKey)).toBe(true);
  expect(Date.parse(certificate.validTo) - Date.parse(certificate.validFrom)).toBe(90 * 86_400_000);
});

test.each([
  [null, '缺少参数'],
  [{ name: ' ' }, '请输入证书名称'],
  [{ name: 'a', host: 'a'.repeat(254) }, '域名/IP 长度不能超过 253 个字符'],
  [{ name: 'a', host: '例子 测试', days: 90 }, '域名/IP 不能包含空格或无效字符'],
  [{ name: 'a', host: 'a.test', days: 30 }, '有效期参数无效'],
])('self-signing %# is refused', (params, message) =>
  expect(request('certificateSelfSigned', params)).rejects.toThrow(message),
);

test('with encryption on, the key is sealed; one that does not open spares the list', async () => {
  await enableEncryption('recovery', vi.fn(), vi.fn());
  const { id, key } = await create();
  expect(key).toBe(shop.key);
  expect(database.findById('certificates', id)!.key).not.toContain('PRIVATE KEY');

  database.update('certificates', id, { key: 'damaged' });
  await expect(request('certificateDetail', id)).rejects.toThrow('证书私钥解密失败');
  expect(await request('certificateSimpleList')).toHaveLength(1);
});
