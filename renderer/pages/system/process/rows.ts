export interface ProcessRecord {
  pid: number | string;
  ppid: number | string;
  name: string;
  /** Percent, as is memory. */
  cpu?: number;
  memory?: number;
  uid: number | string;
  cmd: string;
}

export type SortKey = 'pid' | 'name' | 'cpu' | 'memory';
export interface Sort {
  key: SortKey;
  order: 'ascending' | 'descending';
}

const numberOf = (value: unknown) => Number(value) || 0;

/** Names go by character codes: upper case comes first. */
const compareNames = (a: ProcessRecord, b: ProcessRecord) =>
  a.name === b.name ? 0 : a.name < b.name ? -1 : 1;

export function sortProcesses(processes: ProcessRecord[], { key, order }: Sort): ProcessRecord[] {
  const compare =
    key === 'name'
      ? compareNames
      : (a: ProcessRecord, b: ProcessRecord) => numberOf(a[key]) - numberOf(b[key]);
  return processes.toSorted(order === 'ascending' ? compare : (a, b) => compare(b, a));
}
