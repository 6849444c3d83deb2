/*
 * Starts simulated services and a console that uses them, for trying the pages by hand. The
 * services come first, then a short-lived console registers them in the profile, and only after
 * its exit does the lasting console start on that same profile. Meanwhile, lines typed into the
 * terminal set faults on the entries of `peers`. One abort signal ends whichever console is
 * running, and `run` then stops the services and ends the process.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { NodeType } from '@bridge/node';
import { chromiumPath } from '../../../electron-on-chromium/chromium.mjs';
import { launch } from '../../launch.mjs';
import { trialIssuance } from '../acme/by-hand';
import { trialAssistant } from '../assistant-by-hand';
import { trialDns } from '../dns/by-hand';
import { DNS_CREDENTIALS } from '../dns/providers';
import { trialEdgeOne } from '../edgeone/by-hand';
import { trialPages } from '../edgeone-pages/by-hand';
import { PAGES_CREDENTIAL } from '../edgeone-pages/service';
import { trialPanels } from '../panel/by-hand';
import { trialSshd } from '../sshd-by-hand';
import { trialStorage } from '../storage-by-hand';
import { trialEnvironment } from '../trial-environment';
import { trialVersions } from '../versions-by-hand';
import { addSampleBackups } from './container-backups';
import type { Fault } from './faults';
import { fleetOf } from './in-application';
import { addSampleDatabases, installDatabases } from './install-databases';
import { installDnsSwitch } from './install-dns-switch';
import { installEnvironments } from './install-environments';
import { installPorts } from './install-ports';
import { installSchedules } from './install-schedules';
import { installSites } from './install-sites';
import type { FleetPeer } from './peer';
import { setUpL2 } from './set-up-l2';
import { addSampleProbes } from './sample-probes';

/**
 * The ids double as keys of `peers` and as the prefix of a typed command. Type `1` gets the
 * databases, schedules, ports and environments; 904 gets the instances, while 905 of the same type
 * stays without any.
 */
const NODES: { id: number; type: NodeType; remark: string }[] = [
  { id: 901, type: '1', remark: '试用通用节点' },
  { id: 902, type: '2', remark: '试用监控节点' },
  { id: 903, type: '3', remark: '试用套件节点' },
  { id: 904, type: '4', remark: '试用虚拟化节点' },
  { id: 905, type: '4', remark: '新装的虚拟化节点' },
];

const INSTANCES = [
  { name: 'web', limit_cpu: '2', limit_memory: '2GiB', auto_start: true },
  { name: 'staging', status: 'Stopped' },
  { name: 'desktop', type: 'virtual-machine', limit_cpu: '4', limit_memory: '8GiB' },
] as const;

const HELP = `输入故障和路径来试页面，例如：
  delay /tasks 3000      3 秒后才应答
  refuse /tasks 正在维护  拒绝并给出原因
  busy /php/blog/apply   以 409 拒绝，像正在执行别的任务
  cut /file/download     应答到一半断开
  missing /containers    像旧版被控端一样不认识路径
  well /tasks            恢复正常；/ 代表全部路径
前面加节点编号、l2、dns、edgeone 或 pages 只影响那一个，例如：902 delay / 3000、dns refuse /aliyun/create`;

/**
 * Each makes a fault from the text after the path, and `well` makes none.
 */
const FAULTS: Record<string, (value: string) => Fault | undefined> = {
  // Missing text gives 0 and a word gives NaN, so both end up as 3000; so does a typed 0.
  delay: (value) => ({ delay: Number(value) || 3000 }),
  refuse: (value) => ({ refuse: value || '正在维护' }),
  busy: (value) => ({ refuse: value, status: 409 }),
  cut: () => ({ cut: true }),
  missing: () => ({ missing: true }),
  well: () => undefined,
};

/**
 * Each service is entered as soon as it runs, so that `run` can stop those already started when a
 * later one fails.
 */
const peers = new Map<string, Pick<FleetPeer, 'address' | 'faults' | 'stop'>>();
const sshd = trialSshd();
const storage = trialStorage();
/**
 * Empty until issued, so that `run` can go through it even if the start fails earlier.
 */
let issuance: Awaited<ReturnType<typeof trialIssuance>> = [];
const interruption = new AbortController();

/** The profile can go only after its console, which would write it anew. */
function endOnInterruption(application: ChildProcess): void {
  const end = () => application.kill('SIGTERM');
  // A signal that has already been aborted fires no further event, so an interruption before this
  // call has to be acted on here.
  if (interruption.signal.aborted) end();
  else interruption.signal.addEventListener('abort', end);
}

function obey(line: string): void {
  const words = line.trim().split(/\s+/);
  // The first word counts as a target only if it is a key of `peers`. `902 delay / 3000` reaches
  // node 902 with kind `delay`, path `/` and value `3000`; `refuse /tasks a b` reaches all peers
  // with the reason `a b`. An empty line matches no kind and prints the help.
  const only = peers.get(words[0] ?? '');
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
  // Before the long setup, so that an interruption can end this console in the middle of it.
  endOnInterruption(child);
  try {
    const context = browser.contexts()[0]!;
    // The window may not have opened yet when the browser is connected.
    const page = context.pages()[0] ?? (await context.waitForEvent('page'));
    // The calls below run inside the page and use its `api`, which must exist first.
    await page.waitForFunction(() => 'api' in globalThis);
    const fleet = fleetOf(page);
    for (const { id, ...options } of NODES) {
      const node = await fleet.startNode(id, options);
      peers.set(String(id), node);
      await addSampleProbes(page, id);
      if (id === 904) for (const instance of INSTANCES) node.virt.add(instance);
      // What follows is for the general node alone; the others are finished here.
      if (options.type !== '1') continue;
      await installDatabases(page, id, node);
      await installSchedules(page, id);
      await installPorts(page, id, node);
      addSampleDatabases(node);
      installEnvironments(node);
      addSampleBackups(node, 'php-blog');
    }
    const l2 = await fleet.startL2();
    peers.set('l2', l2);
    // The function runs in the page and cannot see variables of this process, so the credential is
    // handed over as an argument.
    for (const credential of [...Object.values(DNS_CREDENTIALS), PAGES_CREDENTIAL])
      await page.evaluate((given) => api.credentialCreate(given), credential);
    for (const credential of trialPanels)
      await page.evaluate((given) => api.credentialCreate(given), credential);
    // Needs nodes 901 and 903 running, so it comes after the loop. The sites further down need
    // both node 901 and the L2.
    await setUpL2(page, [901, 903]);
    await sshd.start(page);
    await trialAssistant.setUp(page);
    await installDnsSwitch(page);
    await installSites(page, 901, peers.get('901') as FleetPeer, l2);
    await storage.start(page);
  } finally {
    // Both consoles use one profile, so the next must not start before this one is gone. In
    // `finally`, this also holds when the setup fails.
    child.kill('SIGTERM');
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
  // Comes after the DNS service, whose zone it takes.
  issuance = await trialIssuance(dns.zone);
  await startPeers(start);
  for (const { id, remark } of NODES) console.log(`节点 ${id} ${remark}：${peers.get(String(id))!.address}`);
  console.log(`L2 主控：${peers.get('l2')!.address}`);
  console.log(`DNS 服务商：${dns.address}`);
  console.log(`EdgeOne：${edgeOne.address}`);
  console.log(`EdgeOne Pages：${pages.address}`);
  console.log(`试用的数据在 ${profile}，关闭控制台后删除；您自己的数据不受影响。\n${HELP}`);

  // Gets no debugging port. Its stdin is ignored, which leaves the typed lines to `obey`.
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
  // The code is null when a signal ended the console, and that counts as 1.
  return code ?? 1;
}

/** Runs a console with stand-ins on a throw-away profile until it is closed. `switches` reach the console. */
async function run(switches: string[]): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'kivoran-trial-'));
  // Handlers of `exit` cannot wait for anything asynchronous, hence the synchronous removal.
  process.on('exit', () => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }));
  // A handler replaces the default of dying at once, so the process lives on to stop the services
  // and remove the profile.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => interruption.abort());

  const code = await runTrial(profile, switches).catch((error: Error) => {
    // An interruption makes the start fail as well; that is no failure to report. Either way the
    // code 1 is returned, so the stopping below still runs.
    if (!interruption.signal.aborted) console.error(`未能开始试用：${error.message}`);
    return 1;
  });
  await Promise.all(
    [...peers.values(), ...issuance, trialAssistant, trialVersions, sshd, storage].map((peer) => peer.stop()),
  );
  // Open stdin could keep the process alive. This call also sets off the removal of the profile.
  process.exit(code);
}

// The script's loader closes once this file has loaded, and issuing a certificate imports a module.
await run(process.argv.slice(2));
