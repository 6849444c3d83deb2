import { StringDecoder } from 'node:string_decoder';
import { stripVTControlCharacters } from 'node:util';
import type { ClientChannel } from 'ssh2';
import type { AddLog, OnProgress, TaskExecutor } from '../task/manager';
import { connectSsh, sshFailure, type SshTarget } from './connect';

/** Longer ones are broken: what has no end must not pile up. */
const MAX_LINE_LENGTH = 1000;
const LINE_END = /[\r\n]+/;

/** Passes on whole characters, also where one is cut between two pieces. */
function textReader(take: AddLog) {
  const decoder = new StringDecoder('utf8');
  const pass = (text: string) => text && take(text);
  return { read: (piece: Buffer) => pass(decoder.write(piece)), end: () => pass(decoder.end()) };
}

/** Passes on whole lines, for what programs write letter by letter. */
function lineReader(take: AddLog) {
  let begun = '';
  const text = textReader((piece) => {
    const lines = (begun + piece).split(LINE_END);
    begun = lines.pop()!;
    if (begun.length > MAX_LINE_LENGTH) {
      lines.push(begun);
      begun = '';
    }
    for (const line of lines) if (line) take(line);
  });
  return {
    read: text.read,
    end(): void {
      text.end();
      if (begun) take(begun);
    },
  };
}

/** How a command ended, and what it printed last. */
interface Ending {
  code?: number | null;
  signal?: string;
  lastLine?: string;
}

/** Follows a running command to its end. */
function follow(channel: ClientChannel, onProgress: OnProgress, addLog: AddLog): Promise<Ending> {
  let printed = '';
  const remember = (text: string) => void (printed = (printed + text).slice(-MAX_LINE_LENGTH));
  const output = textReader((text) => {
    remember(text);
    addLog(text);
  });
  const errors = lineReader((line) => {
    remember(`\n${line}\n`);
    addLog(`[stderr] ${line}`);
  });
  let received = 0;
  channel.on('data', (piece: Buffer) => {
    received += piece.length;
    output.read(piece);
    onProgress(50, `命令执行中 (stdout: ${received} bytes)`);
  });
  channel.stderr.on('data', errors.read);
  return new Promise((resolve) => {
    channel.on('close', (code?: number | null, signal?: string) => {
      output.end();
      errors.end();
      const lines = stripVTControlCharacters(printed).split(LINE_END);
      resolve({ code, signal, lastLine: lines.findLast((line) => line.trim()) });
    });
  });
}

/**
 * Runs what it reads. A command may hold secrets, and every user of a server sees the arguments of its processes. The
 * shell does not read the command as a script, since its programs would read on where the shell has stopped.
 */
const RUN_INPUT = 'eval "$(cat)"';

const NEEDS_ROOT = '需要 root 权限，请改用 root 登录，或允许该用户免密码使用 sudo';

/**
 * Does so as root. Sudo logs its arguments, drops variables and closes files, so it gets the whole command as its input.
 * Its first run only tells whether it can do that, and must leave the input alone.
 */
const RUN_INPUT_AS_ROOT = `if [ "$(id -u)" = 0 ]; then ${RUN_INPUT}; else
  sudo -n true </dev/null || { code=$?; echo '${NEEDS_ROOT}' >&2; exit $code; }
  sudo -n bash -c '${RUN_INPUT}'
fi`;

interface SshCommand {
  command: string;
  /** Through sudo where the login is another. */
  asRoot?: boolean;
}

/** The job that runs one command on a host; its output becomes the task's log. */
export function createSshExecutor({ command, asRoot, ...target }: SshTarget & SshCommand): TaskExecutor {
  return async (_taskId, signal, onProgress, addLog) => {
    const client = await connectSsh(target, signal);
    try {
      const lost = new Promise<never>((_resolve, reject) => {
        client.on('error', (error) => reject(sshFailure(error)));
        client.on('close', () => reject(signal?.aborted ? signal.reason : new Error('连接在命令结束前断开')));
      });
      const ended = new Promise<Ending>((resolve, reject) => {
        addLog(`已连接 ${target.username}@${target.host}:${target.port}`);
        onProgress(10, 'SSH 连接成功，正在执行命令');
        client.exec(asRoot ? RUN_INPUT_AS_ROOT : RUN_INPUT, (error, channel) => {
          if (error) return reject(error);
          onProgress(30, '命令执行中');
          // Nobody can answer a program that asks; one that tries shall end.
          channel.end(command);
          resolve(follow(channel, onProgress, addLog));
        });
      });
      const { code, signal: killedBy, lastLine } = await Promise.race([ended, lost]);
      const outcome = killedBy ? `被信号 ${killedBy} 终止` : `退出码: ${code ?? '未知'}`;
      onProgress(100, `执行完毕 (${outcome})`);
      addLog(`\n--- ${outcome} ---`);
      if (killedBy || code)
        throw new Error([`命令执行失败（${outcome}）`, lastLine].filter(Boolean).join('：'));
      // Some devices report no exit code.
      if (code !== 0) return `命令已结束（${outcome}）`;
    } finally {
      client.end();
    }
  };
}
