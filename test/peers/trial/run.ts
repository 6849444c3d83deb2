/*
 * Runs a trial on a temporary profile: it starts the service peers, launches a first console to
 * enter credentials and fill the fleet, closes it, and then launches the console for the user on
 * the same profile. `peers` and `issuance` are shared by setup, fault input and cleanup, so a peer
 * is entered as soon as it has started. Lines typed into the terminal change the faults of those
 * peers while the second console runs. An interruption ends the console that is running, after
 * which `run` stops the peers and exits, and the exit handler deletes the profile.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { chromiumPath } from '../../../electron-on-chromium/chromium.mjs';
import { launch } from '../../launch.mjs';
import { DNS_CREDENTIALS } from '../dns/providers';
import { PAGES_CREDENTIAL } from '../edgeone-pages/service';
import type { Fault } from '../fleet/faults';
import type { FleetPeer } from '../fleet/peer';
import { trialAssistant } from './assistant';
import { trialDns } from './dns';
import { trialEdgeOne } from './edgeone';
import { trialPages } from './edgeone-pages';
import { trialEnvironment } from './environment';
import { NODES, startTrialFleet } from './fleet';
import { trialIssuance } from './issuance';
import { trialPanels } from './panels';
import { trialSshd } from './sshd';
import { trialStorage } from './storage';
import { trialVersions } from './versions';

const HELP = `输入故障和路径来试页面，例如：
  delay /tasks 3000      3 秒后才应答
  refuse /tasks 正在维护  拒绝并给出原因
  busy /php/blog/apply   以 409 拒绝，像正在执行别的任务
  cut /file/download     应答到一半断开
  missing /containers    像旧版被控端一样不认识路径
  well /tasks            恢复正常；/ 代表全部路径
前面加节点编号、l2、dns、edgeone 或 pages 只影响那一个，例如：902 delay / 3000、dns refuse /aliyun/create`;

const FAULTS: Record<string, (value: string) => Fault | undefined> = {
  // Zero or text that is no number also gives 3000, because both are falsy after `Number`.
  delay: (value) => ({ delay: Number(value) || 3000 }),
  refuse: (value) => ({ refuse: value || '正在维护' }),
  busy: (value) => ({ refuse: value, status: 409 }),
  cut: () => ({ cut: true }),
  missing: () => ({ missing: true }),
  // The undefined result clears the path's fault. `obey` tests the function and not its result, so
  // this is not mistaken for an unknown word.
  well: () => undefined,
};

const peers = new Map<string, Pick<FleetPeer, 'address' | 'faults' | 'stop'>>();
const sshd = trialSshd();
const storage = trialStorage();
/**
 * Empty until the issuance has started, so that cleanup can spread it even after an earlier
 * failure.
 */
let issuance: Awaited<ReturnType<typeof trialIssuance>> = [];
const interruption = new AbortController();

/** The profile can go only after its console, which would write it anew. */
function endOnInterruption(application: ChildProcess): void {
  const end = () => application.kill('SIGTERM');
  // A signal that is already aborted fires no further event, so an interruption before the launch
  // has to be handled at once.
  if (interruption.signal.aborted) end();
  else interruption.signal.addEventListener('abort', end);
}

function obey(line: string): void {
  const words = line.trim().split(/\s+/);
  const only = peers.get(words[0] ?? '');
  // `902 delay / 3000` selects peer 902 and sets `{ delay: 3000 }` for `/`. In `delay /tasks 3000`
  // the first word names no peer, so it is the kind and the fault goes to all peers.
  const [kind = '', path = '/', ...value] = only ? words.slice(1) : words;
  const fault = FAULTS[kind];
  if (!fault) return console.log(HELP);
  for (const peer of only ? [only] : peers.values()) peer.faults.set(path, fault(value.join(' ')));
}

/**
 * Registers the stand-ins through a console that runs only for this. Its debugging port is open to every user of the
 * machine, so the console that stays does without one.
 */
async function startPeers(start: string[]): Promise<void> {
  const invisible = chromiumPath() ? ['--headless'] : [];
  const { child, exited, browser } = await launch(process.execPath, [...start, ...invisible]).catch(() => {
    throw new Error('控制台没有启动');
  });
  endOnInterruption(child);
  try {
    const context = browser.contexts()[0]!;
    const page = context.pages()[0] ?? (await context.waitForEvent('page'));
    await page.waitForFunction(() => 'api' in globalThis);
    for (const credential of [...Object.values(DNS_CREDENTIALS), PAGES_CREDENTIAL, ...trialPanels])
      await page.evaluate((given) => api.credentialCreate(given), credential);
    await startTrialFleet(page, (name, peer) => peers.set(name, peer));
    await sshd.start(page);
    await trialAssistant.setUp(page);
    await storage.start(page);
  } finally {
    child.kill('SIGTERM');
    // Both consoles use the same profile, so the second must not start before this one has gone.
    await exited;
  }
}

/** Resolves with the console's exit code. */
async function runTrial(profile: string, switches: string[]): Promise<number> {
  console.log('正在准备模拟节点…');
  const start = ['scripts/start.mjs', `--user-data-dir=${profile}`];
  const dns = await trialDns();
  peers.set('dns', dns);
  const edgeOne = await trialEdgeOne();
  peers.set('edgeone', edgeOne);
  const pages = await trialPages();
  peers.set('pages', pages);
  issuance = await trialIssuance(dns.zone);
  await startPeers(start);
  for (const { id, remark } of NODES) console.log(`节点 ${id} ${remark}：${peers.get(String(id))!.address}`);
  console.log(`L2 主控：${peers.get('l2')!.address}`);
  console.log(`DNS 服务商：${dns.address}`);
  console.log(`EdgeOne：${edgeOne.address}`);
  console.log(`EdgeOne Pages：${pages.address}`);
  console.log(`试用的数据在 ${profile}，关闭控制台后删除；下载的文件存入您的下载文件夹。`);
  console.log(`终端里是您自己电脑上的 shell，命令会真实执行；除此之外，您自己的文件不受影响。\n${HELP}`);

  // The trial's variables come last and so replace inherited ones of the same name. The console
  // gets no standard input, because this process reads the fault lines from it.
  const application = spawn(process.execPath, [...start, ...switches], {
    env: {
      ...process.env,
      ...trialEnvironment(profile, [trialAssistant, trialVersions, dns, ...issuance, edgeOne, pages]),
    },
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  endOnInterruption(application);
  createInterface({ input: process.stdin }).on('line', obey);
  const [code] = await once(application, 'exit');
  // The code is null when a signal ended the console, which counts as a failure here.
  return code ?? 1;
}

/** Runs a console with stand-ins on a throw-away profile until it is closed. `switches` reach the console. */
async function run(switches: string[]): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'kivoran-trial-'));
  // An exit handler cannot wait for promises, hence the synchronous removal.
  process.on('exit', () => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => interruption.abort());

  const code = await runTrial(profile, switches).catch((error: Error) => {
    // An interruption makes the setup fail too, but that is what the user asked for and needs no
    // message.
    if (!interruption.signal.aborted) console.error(`未能开始试用：${error.message}`);
    return 1;
  });
  await Promise.all(
    [...peers.values(), ...issuance, trialAssistant, trialVersions, sshd, storage].map((peer) => peer.stop()),
  );
  process.exit(code);
}

// The script's loader closes once this file has loaded, and issuing a certificate imports a module.
await run(process.argv.slice(2));
