import { spawn } from 'node:child_process';
import type { Family, Talk } from './routes';

/** A real shell of this machine, without rights that the console does not have here already. */
const shell: Talk = (socket) => {
  const child = spawn('script', ['-qfc', 'sh -i', '/dev/null'], { env: { ...process.env, TERM: 'xterm' } });
  child.stdout.setEncoding('utf8').on('data', (text: string) => socket.send(text));
  child.on('exit', () => socket.close());
  socket.on('message', (data) => {
    const text = String(data);
    if (!text.startsWith('{"type":"kvr_resize"')) child.stdin.write(text);
  });
  socket.on('close', () => child.kill());
};

export const terminals: Family = ({ talk }) => {
  talk('/terminal/ws', shell);
  talk('/containers/:name/terminal/ws', shell);
};
