/*
 * Checks which rows the port editor refuses, and that a save sends differences from the baseline
 * instead of the whole table.
 */
import { expect, test } from 'vitest';
import { portsChange, rowsOf, validateRows, type EditorRow } from './portEdit';

/**
 * The listen port defaults to 80, so two such rows clash unless their protocols differ.
 */
const row = (name: string, protocol = 'tcp', listenPort: number | null = 80): EditorRow => ({
  name,
  protocol,
  listenPort,
  connectPort: 80,
});
/**
 * The longest name allowed. As "both" the row splits in two, and the u added for UDP makes 32
 * characters.
 */
const LONGEST = 'a'.repeat(31);

// Eth0 passes because reserved names are compared with their case. Missing ports are reported
// before any name is looked at, so root goes unmentioned in the second case.
test.each([
  [[row(LONGEST), row('Eth0', 'udp')], undefined],
  [[row('root'), row('web', 'tcp', null)], '监听 / 转发端口均需填写（1-65535）'],
  [[row(LONGEST, 'both')], `设备名 ${LONGEST}u 无效（字母开头，仅字母/数字/下划线/连字符，≤31 字符）`],
  [[row('eth0')], '设备名 eth0 为保留名'],
  [[row('p80', 'both'), row('p80u', 'udp')], '设备名 p80u 重复'],
  [[row('web'), row('')], '监听端口 80/tcp 重复'],
])('the first problem of the rows is named (%#)', (rows, problem) => {
  expect(validateRows(rows)).toBe(problem);
});

test('a save carries only what is new, changed or gone', () => {
  const baseline = ['kept', 'changed', 'replaced', 'gone'].map((name, index) => ({
    name,
    listen_port: index + 1,
    connect_port: 80,
  }));
  const [kept, changed] = rowsOf(baseline);
  // The baseline has "replaced" on port 3; a new row of that name on port 9 is sent as a change
  // and keeps the name out of remove. The blank name becomes p8080 from its port.
  const rows = [kept!, { ...changed!, protocol: 'udp' }, row('replaced', 'tcp', 9), row(' ', 'both', 8080)];

  const { ports, remove } = portsChange(rows, baseline);
  expect(ports.map(({ name, protocol, listen_port }) => `${name} ${listen_port}/${protocol}`)).toEqual([
    'changed 2/udp',
    'replaced 9/tcp',
    'p8080 8080/tcp',
    'p8080u 8080/udp',
  ]);
  expect(remove).toEqual(['gone']);
});
