import { createInterface } from 'node:readline/promises';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright-core';
import type { NodeType } from '@bridge/node';
import type { Fault } from './faults';
import { fleetOf } from './in-application';
import type { FleetPeer } from './peer';

const NODES: { id: number; type: NodeType; remark: string }[] = [
  { id: 901, type: '1', remark: '试用通用节点' },
  { id: 902, type: '2', remark: '试用监控节点' },
  { id: 903, type: '3', remark: '试用套件节点' },
  { id: 904, type: '4', remark: '试用虚拟化节点' },
];

const HELP = `输入故障和路径来试页面，例如：
  delay /tasks 3000      3 秒后才应答
  refuse /tasks 正在维护  拒绝并给出原因
  cut /file/download     应答到一半断开
  missing /containers    像旧版被控端一样不认识路径
  well /tasks            恢复正常；/ 代表全部路径
前面加节点编号或 l2 只影响那一个，例如：902 delay / 3000`;

const FAULTS: Record<string, (value: string) => Fault | undefined> = {
  delay: (value) => ({ delay: Number(value) || 3000 }),
  refuse: (value) => ({ refuse: value || '正在维护' }),
  cut: () => ({ cut: true }),
  missing: () => ({ missing: true }),
  well: () => undefined,
};

async function mainPage(port: string) {
  try {
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const pages = browser.contexts().flatMap((context) => context.pages());
    return pages.find((page) => page.url().includes('index.html'));
  } catch {
    return undefined;
  }
}

function obey(line: string, peers: Map<string, FleetPeer>): void {
  const words = line.trim().split(/\s+/);
  const only = peers.get(words[0] ?? '');
  const [kind = '', path = '/', ...value] = only ? words.slice(1) : words;
  const fault = FAULTS[kind];
  if (!fault) return console.log(HELP);
  for (const peer of only ? [only] : peers.values()) peer.faults.set(path, fault(value.join(' ')));
}

/** Serves the running console until the terminal's input ends. */
export async function run(args: string[]): Promise<void> {
  const { values } = parseArgs({ args, options: { port: { type: 'string', default: '9333' } } });
  const page = await mainPage(values.port);
  if (!page) {
    console.error(`请先启动控制台：npm start -- --remote-debugging-port=${values.port}`);
    process.exit(1);
  }
  const fleet = fleetOf(page);
  const peers = new Map<string, FleetPeer>();
  for (const { id, ...options } of NODES) {
    peers.set(String(id), await fleet.startNode(id, options));
    console.log(`节点 ${id} ${options.remark}：${peers.get(String(id))!.address}`);
  }
  const l2 = await page.evaluate(() => api.l2GetConfig());
  // A real one stays where it is.
  if (!l2.configured || l2.host === '127.0.0.1') {
    peers.set('l2', await fleet.startL2());
    console.log(`L2 主控：${peers.get('l2')!.address}`);
  }
  console.log(HELP);
  const lines = createInterface({ input: process.stdin });
  process.once('SIGINT', () => lines.close());
  for await (const line of lines) obey(line, peers);
  await fleet.stop();
  process.exit(0);
}
