import { execFileSync, spawn } from 'node:child_process';
import { readFileSync, readlinkSync } from 'node:fs';
import { userInfo } from 'node:os';
import type { WebSocket } from 'ws';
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

function resize(script: number, { rows, cols }: Size): void {
  try {
    execFileSync('stty', ['-F', terminalOf(script), 'rows', `${rows}`, 'cols', `${cols}`], {
      stdio: 'ignore',
    });
  } catch {
    // The shell has ended meanwhile.
  }
}

/** A network takes about as much before a writer has to wait; loopback takes megabytes. */
const MOST_UNREAD = 64 * 1024;

/** An agent sends what it has read, in frames of either kind, and cuts characters in two. */
const PIECE = 1024;

const CANNOT_START = '模拟节点无法打开终端：需要 Linux 的 script 命令（util-linux）和 bash。\r\n';

/** A real shell of this machine, without rights that the console does not have here already. */
function serveShell(socket: WebSocket, { rows, cols }: Size, folder: string): void {
  const greeting = `模拟节点：这是本机用户 ${userInfo().username} 的 shell，命令会在您的电脑上真实执行。`;
  const command = `stty rows ${rows} cols ${cols}; echo "$GREETING"; exec bash --norc`;
  const terminal = { TERM: 'xterm-256color', LANG: 'C.UTF-8', PS1: '\\w$ ', HISTFILE: '' };
  const child = spawn('script', ['-qfc', command, '/dev/null'], {
    cwd: folder,
    env: { ...process.env, ...terminal, SHELL: '/bin/sh', HOME: folder, GREETING: greeting },
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  let hasGreeted = false;
  // Before the greeting there is no terminal to resize, and typed text would be echoed above it.
  const greeted = new Promise((resolve) => child.stdout.once('data', () => resolve((hasGreeted = true))));
  // Both are followed by "close".
  child.on('error', () => {});
  child.stdin.on('error', () => {});

  let unread = 0;
  let pieces = 0;
  child.stdout.on('data', (output: Buffer) => {
    for (let start = 0; start < output.length; start += PIECE)
      socket.send(output.subarray(start, start + PIECE), { binary: pieces++ % 2 > 0 });
    unread += output.length;
    if (unread < MOST_UNREAD) return;
    child.stdout.pause();
    // Its answer comes when the console has read everything before it.
    socket.ping();
  });
  socket.on('pong', () => {
    unread = 0;
    child.stdout.resume();
  });
  child.on('close', () => {
    if (!hasGreeted) socket.send(CANNOT_START);
    socket.close();
  });
  socket.on('message', async (data) => {
    await greeted;
    const text = String(data);
    if (/^\{"type":"(kvr_)?resize"/.test(text)) resize(child.pid!, JSON.parse(text) as Size);
    else child.stdin.write(text);
  });
  // Asked politely, it would first wait for output that nobody reads. Its end hangs up the terminal.
  socket.on('close', () => child.kill('SIGKILL'));
}

export const terminals: Family = ({ talk, root }) => {
  const shell: Talk = (socket, { query }) =>
    serveShell(
      socket,
      { rows: Number(query.get('rows')) || 24, cols: Number(query.get('cols')) || 80 },
      root,
    );
  talk('/terminal/ws', shell);
  talk('/containers/:name/terminal/ws', shell);
  talk('/virt/instances/:name/console/ws', shell);
};
