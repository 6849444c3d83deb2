import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect, type NetConnectOpts, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';
import { freePort } from '../port';

const PROGRAM = 'qemu-system-x86_64';

/** The server compresses and pings differently on each. */
export type Transport = 'unix' | 'tcp';

/** Asks in lines of text, and gets a line for each in turn. `isAnswer` passes over what comes unasked. */
export function conversation(socket: Socket, isAnswer: (line: string) => boolean) {
  const waiting: { resolve(line: string): void; reject(error: Error): void }[] = [];
  createInterface(socket)
    .on('line', (line) => isAnswer(line) && waiting.shift()?.resolve(line))
    .on('error', () => {});
  socket.on('close', () => waiting.splice(0).forEach(({ reject }) => reject(new Error('QEMU has ended'))));
  return (question: string) =>
    new Promise<string>((resolve, reject) => {
      waiting.push({ resolve, reject });
      socket.write(`${question}\n`);
    });
}

/** QEMU with a SPICE server and a monitor, emulated, until it is stopped. `argumentsFor` describes the machine. */
export async function runQemu(transport: Transport, argumentsFor: (folder: string) => string[]) {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-qemu-'));
  const address: NetConnectOpts =
    transport === 'tcp' ? { host: '127.0.0.1', port: await freePort() } : { path: join(folder, 'spice') };
  const listen =
    'path' in address ? `unix=on,addr=${address.path}` : `addr=${address.host},port=${address.port}`;
  const child = spawn(
    PROGRAM,
    [
      ...['-accel', 'tcg', '-m', '64', '-nodefaults', '-display', 'none'],
      ...['-spice', `${listen},disable-ticketing=on`],
      ...['-qmp', `unix:${join(folder, 'monitor')},server=on,wait=off`],
      ...argumentsFor(folder),
    ],
    { stdio: ['ignore', 'ignore', 'pipe'] },
  );
  const gone = new Promise((resolve) => child.once('close', resolve));
  const output = createInterface(child.stderr);
  let lastWords = '';
  output.on('line', (line) => (lastWords = line));
  child.on('error', (error) => (lastWords = error.message));

  function kill(): void {
    child.kill('SIGKILL');
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
  process.once('exit', kill);

  /** Connects to a socket in the machine's folder as soon as QEMU listens there. */
  async function dial(name: string): Promise<Socket> {
    for (; child.exitCode === null && !child.killed; await pause(20)) {
      const socket = connect(join(folder, name));
      if (await once(socket, 'connect').catch(() => false)) return socket;
    }
    throw new Error(`QEMU did not start: ${lastWords}`);
  }

  const ask = conversation(await dial('monitor'), (line) => /^\{"(return|error)"/.test(line));
  async function monitor(execute: string, parameters: object = {}): Promise<unknown> {
    const answer = JSON.parse(await ask(JSON.stringify({ execute, arguments: parameters })));
    if (answer.error) throw new Error(answer.error.desc);
    return answer.return;
  }
  // Its answer also says that the SPICE server listens.
  await monitor('qmp_capabilities');

  return {
    /** Of the SPICE server. */
    address,
    folder,
    /** Emits the lines of its standard error. */
    output,
    dial,
    monitor,
    async stop(): Promise<void> {
      process.off('exit', kill);
      kill();
      await gone;
    },
  };
}
