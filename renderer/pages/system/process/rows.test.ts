import { expect, test } from 'vitest';
import { sortProcesses, type ProcessRecord, type Sort } from './rows';

const process = (pid: number | string, name: string, cpu?: number, cmd = ''): ProcessRecord => ({
  pid,
  name,
  cpu,
  cmd,
  ppid: 1,
  uid: 0,
});
const processes = [
  process(1203, 'alpha', 3),
  process('10', 'Zeta'),
  process(2, 'web', 12, '/usr/sbin/NGINX -g 12'),
];
const pids = (list: ProcessRecord[]) => list.map(({ pid }) => Number(pid));

test('sorts numbers as numbers and names by their characters', () => {
  const cases: [Sort['key'], Sort['order'], number[]][] = [
    ['pid', 'ascending', [2, 10, 1203]],
    ['cpu', 'descending', [2, 1203, 10]],
    ['name', 'ascending', [10, 1203, 2]],
    ['name', 'descending', [2, 1203, 10]],
  ];
  for (const [key, order, sorted] of cases)
    expect(pids(sortProcesses(processes, { key, order })), `${key} ${order}`).toEqual(sorted);
});
