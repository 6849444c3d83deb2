/*
 * Checks which settings a Redis card would send after an edit, how a server's health is worded and
 * what the assistant's snapshot contains. The form cases are pure data; the test of the memory box
 * mounts the real card, because the bound belongs to its input.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import type { RedisConfig } from '@/features/databases/redis';
import { MEMORY, PERSISTENCE, type ConfigForm } from './configForms';
import { healthOf, MEGABYTE } from './figures';
import RedisMemoryCard from './RedisMemoryCard.vue';
import { buildSnapshot } from './snapshot';

/**
 * Lays the edit over the values a card would show, so an empty edit stands for saving an untouched
 * card.
 */
const changes = <Values>(form: ConfigForm<Values>, config: RedisConfig, edit: Partial<Values>) =>
  form.changesOf({ ...form.valuesOf(config), ...edit }, config);

// Switching the append-only file off drops an edited `appendfsync`. In the last row the server
// reported none, so the displayed default counts as a change even untouched.
test.each([
  [{ save: '3600 1 300 100' }, {}, {}],
  [
    { appendonly: 'yes', appendfsync: 'no' },
    { appendonly: false, appendfsync: 'always' },
    { appendonly: 'no' },
  ],
  [{ appendonly: 'no', appendfsync: 'everysec' }, { appendonly: true }, { appendonly: 'yes' }],
  [{ appendonly: 'yes' }, {}, { appendfsync: 'everysec' }],
])('persistence %j edited to %j sends %j', (config, edit, sent) => {
  expect(changes(PERSISTENCE, config, edit)).toEqual(sent);
});

// 300000000 bytes are 286.1 MB and are shown as 286, so the rounded limit differs from the
// server's and is sent. 1000 bytes are raised to 1 MB, since 0 would lift the limit. An empty box
// holds back the policy too.
test.each([
  [{}, {}, {}],
  [{ maxmemory: '300000000' }, {}, { maxmemory: String(286 * MEGABYTE) }],
  [{ maxmemory: 1000 }, {}, { maxmemory: String(MEGABYTE) }],
  [{ maxmemory: MEGABYTE }, { megabytes: null, policy: 'allkeys-lru' }, {}],
  [
    { maxmemory: MEGABYTE },
    { unlimited: true, policy: 'allkeys-lru' },
    { maxmemory: '0', 'maxmemory-policy': 'allkeys-lru' },
  ],
])('memory %j edited to %j sends %j', (config, edit, sent) => {
  expect(changes(MEMORY, config, edit)).toEqual(sent);
});

// 100000 MB is displayed as it is and leaves nothing to save, while typing 90000 is cut to 65536.
test("a limit beyond the box's bound stays until it is edited", async () => {
  const card = mount(RedisMemoryCard, {
    props: { nodeId: '1', config: { maxmemory: 100_000 * MEGABYTE } },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  const box = card.get<HTMLInputElement>('input[type=number]');
  expect(box.element.value).toBe('100000');
  expect(card.get('.el-button--primary').attributes()).toHaveProperty('disabled');

  await box.setValue('90000');
  await flushPromises();
  expect(box.element.value).toBe('65536');
});

// Each row overrides a healthy server and pins the order of the checks: a missing container comes
// before a stopped one, and an unreachable server before a wrong password. Without required
// authentication, an invalid password does not matter.
test.each([
  [{ containerExists: false, running: false }, '容器不存在'],
  [{ reachable: false, authValid: false }, '异常'],
  [{ authRequired: false, authValid: false }, '正常'],
])('a server with %j reads %s', (differences, label) => {
  const sound = {
    containerExists: true,
    running: true,
    reachable: true,
    authRequired: true,
    authValid: true,
  };
  expect(healthOf({ ...sound, ...differences })[0]).toBe(label);
});

// The password is in both the report and the container's environment, so comparing the whole text
// catches a leak from either.
test("the assistant's snapshot says that there is a password, never which", () => {
  const report = {
    info: { version: '8.8.2', usedMemoryHuman: '1M', connectedClients: 3, uptimeInDays: '0' },
    config: { save: '', appendonly: 'no', appendfsync: 'always', maxmemory: '300000000' },
    password: 'Redis-secret',
  };
  const record = { image: 'redis:8', containerIp: '172.18.0.2', env: ['PASSWORD=Redis-secret'] };
  expect(buildSnapshot(report, record)).toBe(`【Redis 当前配置快照】

版本：8.8.2
内存使用：1M / 峰值 -
连接数：3
运行天数：-

密码状态：已设置

持久化配置：
  RDB 快照策略：未配置（禁用）
  AOF：未开启

内存配置：
  最大内存：286 MB
  淘汰策略：-

连接信息：
  镜像：redis:8
  网络：-
  容器名连接：redis:6379（推荐）
  容器IP连接：172.18.0.2:6379`);
});
