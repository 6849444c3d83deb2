import { execFile } from 'node:child_process';

/** What a helper program of the desktop wrote, or undefined when it said no or is not there. */
export function outputOf(program: string, args: string[]): Promise<string | undefined> {
  return new Promise((resolve) => {
    execFile(program, args, (error, output) => {
      if (error?.code === 'ENOENT') console.error(`${program} is not installed.`);
      resolve(error ? undefined : output);
    });
  });
}
