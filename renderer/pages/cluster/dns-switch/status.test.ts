/*
 * Checks which label a state gets and which tone an event gets.
 */
import { expect, test } from 'vitest';
import { eventTone, statusOf } from './status';

const config = { credential_id: 1, domain_id: 1, host: 'relay' };

// `ready` decides before `config` is looked at, so a null configuration can still be running.
test.each([
  [undefined, '未配置'],
  [{ ready: true, config: null }, '运行中'],
  [{ ready: false, config: { ...config, enabled: false } }, '未启用'],
  [{ ready: false, config: { ...config, enabled: true } }, '配置异常'],
])('%j is %s', (state, label) => expect(statusOf(state).label).toBe(label));

// The first message holds words of both kinds, and failure wins.
test.each([
  ['节点恢复正常，但发布失败', 'danger'],
  ['调度已启用', 'success'],
  [undefined, 'primary'],
])('the event "%s" is %s', (message, tone) => expect(eventTone(message)).toBe(tone));
