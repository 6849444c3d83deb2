import { expect, test } from 'vitest';
import { settingsOf, updateRequest } from './settings';

test.each([
  ['on-failure', 5],
  ['always', 0],
])('the policy %s goes with the retry count %i', (name, maximumRetryCount) => {
  const record = { restartPolicy: { name: 'on-failure', maximumRetryCount: 5 } };
  const { restartPolicy } = updateRequest(record, { ...settingsOf(record), restartPolicy: name });
  expect(restartPolicy).toEqual({ name, maximumRetryCount });
});

test('what the agent left out stays out, but for the limits and the policy', () => {
  const record = { name: 'tool', image: 'debian', ports: null, env: ['DEBUG'], containerIp: '172.18.0.2' };
  expect(JSON.parse(JSON.stringify(updateRequest(record, settingsOf(record))))).toEqual({
    name: 'tool',
    image: 'debian',
    env: ['DEBUG='],
    cmd: [],
    ports: null,
    restartPolicy: { name: 'always', maximumRetryCount: 0 },
    nanoCpus: 0,
    memory: 0,
    rootMount: false,
    update: true,
  });
});
