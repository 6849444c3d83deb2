import { expect, test } from 'vitest';
import { filterProcesses, sortProcesses, type ProcessRecord, type Sort } from './rows';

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

test('finds names, ids and commands, whatever their case', () => {
  const cases = { ' ': [1203, 10, 2], 12: [1203, 2], nginx: [2], ' ZETA ': [10], root: [] };
  for (const [search, found] of Object.entries(cases))
    expect(pids(filterProcesses(processes, search)), search).toEqual(found);
});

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
