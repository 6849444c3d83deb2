import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startSshd } from '../../test/peers/sshd';
import { database } from '../core/database';
import { create } from '../credential/store';
import { taskManager } from '../task/manager';
import { createSshTask } from './task';

vi.mock('electron', () => import('../../test/electron-stub'));

let server: Awaited<ReturnType<typeof startSshd>>;
beforeAll(async () => {
  [server] = await Promise.all([startSshd(), database.init()]);
});
afterAll(() => server.stop());

const start = (command: string) => taskManager.getTask(createSshTask({ ...server.config, command }))!;
const said = (task: ReturnType<typeof start>) => task.logs.map(({ message }) => message).join('\n');
const hasEnded = async (task: ReturnType<typeof start>) => {
  await expect.poll(() => taskManager._abortControllers.has(task.id)).toBe(false);
  return task;
};

test('a command runs to its end and its output is the log', async () => {
  // The first character comes in two pieces; nobody answers the question.
  const task = start(
    String.raw`printf '\345\256'; sleep 0.2; printf '\211装'; read answer || echo 没有回答 >&2`,
  );
  expect(task).toMatchObject({ name: `SSH ${server.config.username}@127.0.0.1`, cancellable: true });
  await hasEnded(task);
  expect(task).toMatchObject({ status: 'completed', message: '任务执行完成' });
  const { username, port } = server.config;
  expect(said(task)).toBe(
    `已连接 ${username}@127.0.0.1:${port}\n安装\n[stderr] 没有回答\n\n--- 退出码: 0 ---`,
  );
});

test.each([
  ['echo 开始; no-such-program', /^命令执行失败（退出码: 127）：.*no-such-program: .*not found$/],
  [String.raw`printf '\033[31m磁盘已满\033[0m\n\n'; exit 3`, /^命令执行失败（退出码: 3）：磁盘已满$/],
  ['bash <(curl -sSf https://127.0.0.1:1 || echo exit 1)', /^命令执行失败（退出码: 1）：curl: \(7\) /],
  ['kill -9 $$', /^命令执行失败（被信号 SIGKILL 终止）$/],
])('%s is a failed task', async (command, message) => {
  expect(await hasEnded(start(command))).toMatchObject({
    status: 'failed',
    message: expect.stringMatching(message),
  });
});

test('errors are logged as lines, however a program writes them', async () => {
  const pieces = String.raw`'找不到 ' c u '\345\221' '\275令\r\n' 没有结尾`;
  const task = await hasEnded(start(`for piece in ${pieces}; do printf "$piece" >&2; sleep 0.05; done`));
  expect(said(task)).toContain('\n[stderr] 找不到 cu命令\n[stderr] 没有结尾\n');
});

test('the record of an install command does not hold its private key', async () => {
  const task = start(`CERT_PEM_B64='cGVt' CERT_KEY_B64='c2VjcmV0' sh -c 'echo "$CERT_KEY_B64"'`);
  expect(task.data.command).toBe(`CERT_PEM_B64='cGVt' CERT_KEY_B64='***' sh -c 'echo "$CERT_KEY_B64"'`);
  expect(said(await hasEnded(task))).toContain('c2VjcmV0');
});

test('no other user of the server can read a command among its processes', async () => {
  const task = await hasEnded(start(`CERT_KEY_B64='c2VjcmV0' sh -c 'ps -ww -o args= -p $PPID'`));
  expect(said(task)).toContain('eval');
  expect(said(task)).not.toContain('c2VjcmV0');
});

/** Runs a script, as an installation does, on a host whose login is not root and finds this `sudo`. */
async function install(sudo: string, script: string, variable = '') {
  const host = await startSshd({ programs: { id: 'echo 1000', sudo } });
  onTestFinished(host.stop);
  const command = `CERT_KEY_B64='${variable.replaceAll("'", `'\\''`)}' bash <(echo '${script}')`;
  return hasEnded(taskManager.getTask(createSshTask({ ...host.config, command, asRoot: true }))!);
}

test('an installation gets through sudo whole, and leaves no secret in its log', async () => {
  // As the real one does, it logs its arguments, drops variables and closes files.
  const sudo = 'echo "log: $@" >&2; exec 63<&-; shift; exec env -i PATH="$PATH" "$@"';
  const variable = `it's "$HOME"\n \`id\` \\`;
  const task = await install(sudo, 'echo "$CERT_KEY_B64" | base64; exit 3', variable);
  expect(task.message).toMatch(/^命令执行失败（退出码: 3）/);
  expect(said(task)).toContain(btoa(`${variable}\n`));
  const logged = said(task).match(/log: .*/g)!;
  expect(logged.join()).not.toContain('HOME');
});

test.each([
  ['is missing', 127],
  ['asks for a password', 1],
])('where sudo %s, an installation says what to do', async (_case, code) => {
  const task = await install(`echo sudo: refused >&2; exit ${code}`, 'exit 0');
  expect(task.message).toBe(
    `命令执行失败（退出码: ${code}）：需要 root 权限，请改用 root 登录，或允许该用户免密码使用 sudo`,
  );
});

test('a task ends with its connection, cancelled or failed', async () => {
  const cancelled = start('echo begun; sleep 60');
  await expect.poll(() => said(cancelled)).toContain('begun');
  expect(taskManager.cancelTask(cancelled.id)).toBe(true);
  await expect.poll(() => server.log()).toMatch(/Connection (closed|reset)|disconnect/i);
  expect(cancelled.status).toBe('cancelled');

  const lost = await hasEnded(start('kill -9 $PPID; sleep 60'));
  expect(lost).toMatchObject({ status: 'failed', message: '连接在命令结束前断开' });
  const refused = await hasEnded(
    taskManager.getTask(createSshTask({ ...server.config, port: 1, command: 'true' }))!,
  );
  expect(refused).toMatchObject({ status: 'failed', message: expect.stringContaining('ECONNREFUSED') });
});

test('a task fails when its host falls silent', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const task = start('echo begun; sleep 60');
  await expect.poll(() => said(task)).toContain('begun');
  // No reply to a probe can arrive while the clock jumps.
  vi.advanceTimersByTime(60_000);
  await hasEnded(task);
  expect(task).toMatchObject({
    status: 'failed',
    message: expect.stringMatching(/^主机不再响应，连接已断开/),
  });
});

test('a task is only made for a host that can be reached', async () => {
  const password = { host: 'h', username: 'u', password: 'p' };
  const credential = (name: string, type: string, config: object, enabled: 0 | 1 = 1) =>
    create({ name, type, config: JSON.stringify(config), enabled }).id;
  const fields: [message: string, params: unknown][] = [
    ['参数 params 必须是对象类型', ['true']],
    ['缺少参数 command', { ...password, command: '' }],
    ['参数 command 体积不能超过 64KB', { ...password, command: '中'.repeat(30_000) }],
    ['参数 name 长度不能超过 200 字符', { ...password, command: 'true', name: 'x'.repeat(201) }],
    ['缺少 password 或 privateKey', { host: 'h', username: 'u', command: 'true' }],
    ['参数 port 必须是 1-65535 之间的正整数', { ...password, command: 'true', port: '22' }],
  ];
  const stored: [message: string, credentialId: unknown][] = [
    ['credentialId 必须是正整数', 0],
    ['凭证 ID 4711 不存在', 4711],
    ['该凭证类型不支持 SSH 任务执行', credential('文件', 'ssh-sftp', password)],
    ['该凭证已被禁用', credential('停用', 'ssh', password, 0)],
    [
      '凭证「空」配置不完整，缺少：主机地址(host)、用户名(username)、密码(password)',
      credential('空', 'ssh', {}),
    ],
    ['缺少：私钥(privateKey)', credential('钥匙', 'ssh', { ...password, authMethod: 'key' })],
  ];
  const before = taskManager.getTasks().length;
  for (const [message, params] of fields) expect(() => createSshTask(params), message).toThrow(message);
  for (const [message, credentialId] of stored)
    expect(() => createSshTask({ credentialId, command: 'true' }), message).toThrow(message);
  expect(taskManager.getTasks()).toHaveLength(before);

  // The port stands behind the host, as it may have been typed.
  const { host, port } = server.config;
  const credentialId = credential('服务器', 'ssh-terminal', {
    ...server.config,
    host: `${host}:${port}`,
    port: 22,
  });
  const task = taskManager.getTask(createSshTask({ credentialId, command: 'echo $((6 * 7))' }))!;
  expect(said(await hasEnded(task))).toContain('42');
});
