import { execFile, spawn } from 'node:child_process';
import { readFileSync, readlinkSync } from 'node:fs';
import type { Family, Talk } from './routes';

interface Size {
  rows: number;
  cols: number;
}

/** The pseudo-terminal that `script` has opened for its shell. */
function terminalOf(script: number): string {
  const [shell] = readFileSync(`/proc/${script}/task/${script}/children`, 'utf8').split(' ');
  return readlinkSync(`/proc/${shell}/fd/0`);
}

/** A network takes about as much before a writer has to wait; loopback takes megabytes. */
const MOST_UNREAD = 64 * 1024;

/** A real shell of this machine, without rights that the console does not have here already. */
const shell: Talk = (socket, { query }) => {
  const command = `stty rows ${Number(query.get('rows')) || 24} cols ${Number(query.get('cols')) || 80}; exec bash --norc`;
  const child = spawn('script', ['-qfc', command, '/dev/null'], {
    env: { ...process.env, TERM: 'xterm-256color', LANG: 'C.UTF-8', PS1: '\\w$ ' },
  });
  const resize = ({ rows, cols }: Size) =>
    execFile('stty', ['-F', terminalOf(child.pid!), 'rows', `${rows}`, 'cols', `${cols}`]);

  let unread = 0;
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    socket.send(text);
    unread += text.length;
    if (unread < MOST_UNREAD) return;
    child.stdout.pause();
    // Its answer comes when the console has read everything before it.
    socket.ping();
  });
  socket.on('pong', () => {
    unread = 0;
    child.stdout.resume();
  });
  child.on('exit', () => socket.close());
  socket.on('message', (data) => {
    const text = String(data);
    if (text.startsWith('{"type":"kvr_resize"')) resize(JSON.parse(text) as Size);
    else child.stdin.write(text);
  });
  // Asked politely, it would first wait for output that nobody reads. Its end hangs up the terminal.
  socket.on('close', () => child.kill('SIGKILL'));
};

export const terminals: Family = ({ talk }) => {
  talk('/terminal/ws', shell);
  talk('/containers/:name/terminal/ws', shell);
};
