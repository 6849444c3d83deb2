import type { PortRow } from './form';

/** Of a text such as "8000-8005/udp" or "80". */
function rangeOf(text: string) {
  const [, first, last = first, protocol = ''] = /^(\d{1,5})(?:-(\d{1,5}))?(\/\w+)?$/.exec(text.trim()) ?? [];
  return { first: Number(first), length: Number(last) - Number(first) + 1, protocol };
}

/** The port that many places after the row's first one; an empty host port stays empty. */
function portAfter(row: PortRow, places: number): PortRow {
  const { first, protocol } = rangeOf(row.containerPort);
  const hostPort = row.hostPort.trim() && String(rangeOf(row.hostPort).first + places);
  return { ...row, containerPort: `${first + places}${protocol}`, hostPort };
}

/** The ports of a range one by one, as the engine wants them. The host's range has to be as long. */
export function singlePorts(row: PortRow): PortRow[] {
  const { length } = rangeOf(row.containerPort);
  const isRange = length > 1 && (!row.hostPort.trim() || rangeOf(row.hostPort).length === length);
  return isRange ? Array.from({ length }, (_, index) => portAfter(row, index)) : [row];
}

/** As many successive ports have a row each. */
const MOST_SINGLE = 10;

function joined(run: PortRow[]): PortRow {
  const [first, last] = [run[0]!, run.at(-1)!];
  const { protocol } = rangeOf(last.containerPort);
  return {
    ...first,
    containerPort: `${rangeOf(first.containerPort).first}-${rangeOf(last.containerPort).first}${protocol}`,
    hostPort: first.hostPort && `${first.hostPort}-${last.hostPort}`,
  };
}

/** Shows many successive ports as a range again: a container can have thousands. */
export function joinPorts(rows: PortRow[]): PortRow[] {
  const runByNext = new Map<string, PortRow[]>();
  const runs = rows.map((row) => {
    const run = runByNext.get(JSON.stringify(row)) ?? [];
    run.push(row);
    // One port with a range on the host is published on any of it.
    if (!row.hostPort.includes('-')) runByNext.set(JSON.stringify(portAfter(row, 1)), run);
    return run;
  });
  return rows.flatMap((row, index) => {
    const run = runs[index]!;
    if (run.length <= MOST_SINGLE) return row;
    return row === run[0] ? joined(run) : [];
  });
}
