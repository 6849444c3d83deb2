/*
 * Sends typed values through the credential forms and compares what would be stored or reported.
 * In submitted() they pass the defaults, tidiedConfig and problemsOf, and reach storedConfig only
 * without a problem. A string result is therefore stored JSON, and an object holds problems by
 * field name. The later tests take single steps: the endpoint correction of s3 and the taking
 * apart of a panel's address.
 */
import { expect, test } from 'vitest';
import type { CredentialType } from '@/features/credentials/types';
import { CONFIG_FORMS } from '.';
import { problemsOf, storedConfig, tidiedConfig, type Values } from './form';

/** What comes of a form that was filled in so: its stored text, or what is wrong. */
function submitted(type: CredentialType, typed: Values) {
  const form = CONFIG_FORMS[type];
  // Typed values replace the defaults but keep their places, so the key order of the defaults
  // reaches the stored text.
  const config = tidiedConfig(form, { ...form.defaults, ...typed });
  const problems = problemsOf(form, config);
  return Object.keys(problems).length ? problems : JSON.stringify(storedConfig(form, config));
}

/**
 * Holds a password and a private key at once, so the results show that only the one belonging to
 * authMethod is stored.
 */
const ssh = { host: ' 10.0.0.1 ', username: 'root', password: ' a b ', privateKey: 'PEM' };
const s3 = { endpoint: 'https://s3', accessKeyId: 'id', secretAccessKey: 'key ', bucket: 'b' };
/**
 * The blanks around this password survive storing, unlike those around the user name or the ssh
 * password.
 */
const panel = { host: '10.0.0.1', port: 8090, username: ' admin ', password: ' a ' };

// The JSON is compared as text because its key order counts. A region of blanks falls back to
// us-east-1. A label pasted before a search key, such as "token：", is cut off, but "Bearer" stays.
// An otpauth address is reduced to its secret, in capitals.
test.each<[CredentialType, Values, string]>([
  ['ssh', ssh, '{"host":"10.0.0.1","port":22,"username":"root","authMethod":"password","password":"a b"}'],
  [
    'ssh-sftp',
    { ...ssh, port: 2200, authMethod: 'key' },
    '{"host":"10.0.0.1","port":2200,"username":"root","authMethod":"key","privateKey":"PEM"}',
  ],
  [
    's3',
    { ...s3, region: '  ' },
    '{"endpoint":"https://s3","region":"us-east-1","accessKeyId":"id","secretAccessKey":"key","bucket":"b","forcePathStyle":false}',
  ],
  [
    'webdav',
    { url: 'HTTPS://dav', username: 'u', password: 'p ' },
    '{"url":"HTTPS://dav","username":"u","password":"p"}',
  ],
  ['edgeone-pages-token', { apiToken: 't' }, '{"region":"china","apiToken":"t"}'],
  [
    'ai-openai',
    { preset: 'MiniMax-M3 （token-plan）', baseUrl: 'https://ai/v1/', apiKey: 'k', model: 'm' },
    '{"baseUrl":"https://ai/v1/","apiKey":"k","model":"m","maxTokens":4096,"temperature":0.7,"multimodal":false}',
  ],
  ['ai-web-search', { apiKey: 'API Key: k', baseUrl: 'a.b' }, '{"provider":"tencent","apiKey":"k"}'],
  ['ai-web-search', { apiKey: 'api_key : k' }, '{"provider":"tencent","apiKey":"k"}'],
  ['ai-web-search', { apiKey: 'token：k' }, '{"provider":"tencent","apiKey":"k"}'],
  ['ai-web-search', { apiKey: 'Bearer k' }, '{"provider":"tencent","apiKey":"Bearer k"}'],
  [
    'ai-web-search',
    { provider: 'aliyun', apiKey: 'k', baseUrl: 'HTTPS://a.b/' },
    '{"provider":"aliyun","apiKey":"k","baseUrl":"a.b"}',
  ],
  [
    'panel-1panel-v2',
    { ...panel, entrance: '/in/', mfaSecret: 'otpauth://totp/a?secret=abcdefgh23456722&issuer=1' },
    '{"https":false,"selfSigned":false,"host":"10.0.0.1","port":8090,"entrance":"in","username":"admin","password":" a ","mfaSecret":"ABCDEFGH23456722"}',
  ],
])('%s stores %j in order', (type, typed, stored) => {
  expect(submitted(type, typed)).toBe(stored);
});

// Port 65536 is one above the range. "API Key:" is empty once its label is cut off, so it counts
// as missing. The refused MFA secret has 15 characters, one fewer than the one stored above.
test.each<[CredentialType, Values, Values]>([
  [
    'ssh',
    { authMethod: 'key' },
    { host: '请输入主机地址', username: '请输入用户名', privateKey: '请输入私钥内容' },
  ],
  ['ssh', { ...ssh, host: ' ', port: 65536 }, { host: '请输入主机地址', port: '端口范围 1~65535' }],
  ['ssh', { ...ssh, port: 2.5 }, { port: '端口范围 1~65535' }],
  ['ssh', { ...ssh, host: 'ssh.a/b' }, { host: '“ssh.a/b”不是有效的域名或地址' }],
  [
    'webdav',
    { url: 'dav.a', username: 'u', password: 'p' },
    { url: '服务地址必须以 http:// 或 https:// 开头' },
  ],
  ['aliyun-key', { accessKeyId: 'id' }, { accessKeySecret: '请输入 AccessKeySecret' }],
  ['ai-web-search', { apiKey: 'API Key:' }, { apiKey: '请输入 API Key' }],
  [
    'ai-web-search',
    { provider: 'aliyun', apiKey: 'k', baseUrl: 'https://a/' },
    { baseUrl: '请输入有效的 API 域名' },
  ],
  [
    'panel-1panel-v2',
    { ...panel, port: undefined, password: ' ' },
    { port: '请输入端口（1~65535）', password: '请输入密码' },
  ],
  ['panel-1panel-v2', { ...panel, entrance: 'a/b' }, { entrance: '安全入口仅支持字母/数字/下划线/短横线' }],
  [
    'panel-1panel-v2',
    { ...panel, mfaSecret: 'ABCDEFGH2345672' },
    { mfaSecret: 'MFA 密钥格式错误（应为 base32，如 TZQPLHVC5KGDWM2JRBXF6NSYAI）' },
  ],
])('%s says what is wrong with %j', (type, typed, problems) => {
  expect(submitted(type, typed)).toEqual(problems);
});

const R2 = 'https://1f2e.r2.cloudflarestorage.com';
const OSS = 'https://oss-cn-hangzhou.aliyuncs.com';
// The bucket is taken off the end of the path or the front of the host, and a port stays. In
// /mediathek it is only the beginning of a longer name, so nothing is corrected.
test.each([
  [`${R2}/media`, R2],
  [`${R2}/media/`, R2],
  ['https://media.oss-cn-hangzhou.aliyuncs.com', OSS],
  ['https://media.example.com:8443', 'https://example.com:8443'],
  [OSS, undefined],
  [`${OSS}/mediathek`, undefined],
  ['http://media', undefined],
  ['https://media.com', undefined],
])('with the bucket "media", the endpoint %s becomes %s', (endpoint, address) => {
  const config = { ...CONFIG_FORMS.s3.defaults, endpoint, bucket: 'media' };
  expect(CONFIG_FORMS.s3.correction!(config)?.change.endpoint).toBe(address);
  expect(CONFIG_FORMS.s3.correction!({ ...config, forcePathStyle: true })).toBeUndefined();
});

// Protocol selfSigned and port 1 are set beforehand to show what the address changes: https leaves
// selfSigned alone, http replaces it, and the port stays 1 where none is typed. Full-width digits
// become plain ones.
test.each<[string, Values]>([
  ['https://10.0.0.1:8443/in', { protocol: 'selfSigned', host: '10.0.0.1', port: 8443, entrance: 'in' }],
  ['http://panel.a/in/', { protocol: 'http', host: 'panel.a', port: 1, entrance: 'in' }],
  ['10.0.0.1：８０９０', { protocol: 'selfSigned', host: '10.0.0.1', port: 8090, entrance: '' }],
  ['panel.a。', { protocol: 'selfSigned', host: 'panel.a', port: 1, entrance: '' }],
])('the address "%s" of a panel is taken apart', (host, found) => {
  const form = CONFIG_FORMS['panel-1panel-v2'];
  expect(tidiedConfig(form, { ...form.defaults, protocol: 'selfSigned', port: 1, host })).toMatchObject(
    found,
  );
});

// A path of one part is taken as the entrance above, but one of two parts is not, and the host is
// refused.
test.each(['HTTPS://panel.a', 'https://panel.a/in/side', '[::1]:80', 'a..b'])('%s is no host', (host) => {
  expect(submitted('panel-1panel-v2', { ...panel, host })).toEqual({
    host: '地址格式错误：仅支持 IP 或域名（不含协议/端口/路径）',
  });
});
