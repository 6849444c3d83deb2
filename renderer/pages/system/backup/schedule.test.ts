import { expect, test } from 'vitest';
import type { BackupSchedule } from './api';
import { canBackUp, engineOf, fieldsOf, formOf, hoursText } from './schedule';

test.each([
  ['mysql8', true, true, 'mysql'],
  ['Prod-MySQL', true, true, 'mysql'],
  ['pg18', true, true, 'pg'],
  ['PG18', true, false, 'mysql'],
  ['gpg', true, false, 'mysql'],
  ['caddy', false, false, 'mysql'],
  ['backup', false, false, 'mysql'],
  ['backup2', true, false, 'mysql'],
])('%s is offered whole: %s, for its databases: %s', (name, whole, databases, engine) => {
  expect([canBackUp('container', name), canBackUp('database', name)]).toEqual([whole, databases]);
  expect(engineOf(name)).toBe(engine);
});

test.each([
  ['9, 21,', '9:00, 21:00'],
  ['0', '0:00'],
  ['', '-'],
  [undefined, '-'],
])('the hours "%s" read %s', (hours, text) => expect(hoursText({ hours })).toBe(text));

test('an untouched edit sends the schedule as it came, without what the agent adds', () => {
  const fields = {
    target_type: 'database',
    container_name: 'pg18',
    db_name: 'app',
    hours: '18,0,6',
    backup_mode: 's3',
    local_keep: 1,
    s3_keep: 7,
    enabled: false,
  } as const;
  const schedule: BackupSchedule = { id: 4, ...fields, last_status: 'failed' };
  expect(fieldsOf(formOf(schedule))).toEqual(fields);
});
