import { StringDecoder } from 'node:string_decoder';
import type { ClientChannel } from 'ssh2';
import type { AddLog, OnProgress, TaskExecutor } from '../task/manager';
import { connectSsh, sshFailure, type SshTarget } from './connect';

/** Passes on whole characters, also where one is cut between two pieces. */
function textReader(take: AddLog) {
  const decoder = new StringDecoder('utf8');
  const pass = (text: string) => text && take(text);
  return { read: (piece: Buffer) => pass(decoder.write(piece)), end: () => pass(decoder.end()) };
}

/** Follows a running command to its end; returns how it ended. */
function follow(channel: ClientChannel, onProgress: OnProgress, addLog: AddLog): Promise<string> {
  const output = textReader(addLog);
  const errors = textReader((text) => addLog(`[stderr] ${text}`));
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
      resolve(signal ? `被信号 ${signal} 终止` : `退出码: ${code ?? '未知'}`);
    });
  });
}

/**
 * Runs what it reads. A command may hold secrets, and every user of a server sees the arguments of its processes. The
 * shell does not read the command as a script, since its programs would read on where the shell has stopped.
 */
const RUN_INPUT = 'eval "$(cat)"';

/** The job that runs one command on a host; its output becomes the task's log. */
export function createSshExecutor({ command, ...target }: SshTarget & { command: string }): TaskExecutor {
  return async (_taskId, signal, onProgress, addLog) => {
    const client = await connectSsh(target, signal);
    try {
      const lost = new Promise<never>((_resolve, reject) => {
        client.on('error', (error) => reject(sshFailure(error)));
        client.on('close', () => reject(signal?.aborted ? signal.reason : new Error('连接在命令结束前断开')));
      });
      const ended = new Promise<string>((resolve, reject) => {
        addLog(`已连接 ${target.username}@${target.host}:${target.port}`);
        onProgress(10, 'SSH 连接成功，正在执行命令');
        client.exec(RUN_INPUT, (error, channel) => {
          if (error) return reject(error);
          onProgress(30, '命令执行中');
          // Nobody can answer a program that asks; one that tries shall end.
          channel.end(command);
          resolve(follow(channel, onProgress, addLog));
        });
      });
      const outcome = await Promise.race([ended, lost]);
      onProgress(100, `执行完毕 (${outcome})`);
      addLog(`\n--- ${outcome} ---`);
    } finally {
      client.end();
    }
  };
}
