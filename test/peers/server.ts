/*
 * Starts a program as a child process and tries its port every 30 ms until a connection succeeds.
 * If the program exits first, the error quotes its log.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { connect } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

const answers = (port: number) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1');
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false));
    socket.once('connect', () => socket.destroy());
  });

/** Runs a server program until it is stopped or this process ends; `log` is where it writes why it cannot start. */
export async function startServer(program: string, args: string[], port: number, log: string) {
  const server = spawn(program, args, { stdio: ['ignore', 'ignore', 'inherit'] });
  const kill = () => server.kill('SIGTERM');
  // A child can outlive its parent, so this ends it along with the process. `stop` removes the
  // listener again, so that listeners don't pile up.
  process.once('exit', kill);
  // Listens from the start, so `stop` also settles if the program has already exited by itself.
  const gone = once(server, 'exit');
  while (!(await answers(port))) {
    if (server.exitCode !== null) throw new Error(`${program} did not start: ${readFileSync(log, 'utf8')}`);
    await pause(30);
  }
  return {
    async stop(): Promise<void> {
      process.off('exit', kill);
      kill();
      await gone;
    },
  };
}
