/*
 * Starts a node for each entry of `NODES`, registers one more that cannot be reached, starts the
 * L2 master, and then fills them with sample data, partly through the console's page and partly on
 * the peers directly. Peers come first because the installers need them running, and the sites
 * come last, as they need both the general node and the L2 master.
 */
import type { Page } from 'playwright-core';
import type { NodeType } from '@bridge/node';
import { addSampleBackups } from '../fleet/container-backups';
import { fleetOf } from '../fleet/in-application';
import { addSampleDatabases, installDatabases } from '../fleet/install-databases';
import { installSchedules } from '../fleet/install-schedules';
import type { FleetPeer } from '../fleet/peer';
import { addSampleProbes } from '../fleet/sample-probes';
import { installDnsSwitch } from './dns-switch';
import { setUpL2 } from './l2';
import { installPorts } from './ports';
import { installEnvironments } from './runtimes';
import { installSites } from './sites';

export const NODES: { id: number; type: NodeType; remark: string }[] = [
  { id: 901, type: '1', remark: '试用通用节点' },
  { id: 902, type: '2', remark: '试用监控节点' },
  { id: 903, type: '3', remark: '试用套件节点' },
  { id: 904, type: '4', remark: '试用虚拟化节点' },
  { id: 905, type: '4', remark: '新装的虚拟化节点' },
];

/** Nobody answers at its address. */
const DEAD_NODE = { id: 906, type: '2', address: '127.0.0.1:1', remark: '连不上的监控节点' } as const;

const INSTANCES = [
  { name: 'web', limit_cpu: '2', limit_memory: '2GiB', auto_start: true },
  { name: 'staging', status: 'Stopped' },
  {
    name: 'desktop',
    type: 'virtual-machine',
    limit_cpu: '4',
    limit_memory: '8GiB',
    root_disk: { pool: 'default', size: '40GiB' },
  },
] as const;

/** The nodes and the L2 master with their data. `onStarted` gets each at once, so that it is stopped also after a failure. */
export async function startTrialFleet(
  page: Page,
  onStarted: (name: string, peer: FleetPeer) => void,
): Promise<void> {
  const fleet = fleetOf(page);
  const nodes = new Map<number, FleetPeer>();
  for (const { id, ...options } of NODES) {
    const node = await fleet.startNode(id, options);
    onStarted(String(id), node);
    nodes.set(id, node);
    await addSampleProbes(page, id);
  }
  // Only registered with the console, not started, so there is no peer to pass to `onStarted` and
  // nothing to stop later.
  await page.evaluate((node) => api.nodeAdd(node), DEAD_NODE);
  const l2 = await fleet.startL2();
  onStarted('l2', l2);

  // The assertion holds because `NODES` contains 901; removing or renumbering that entry breaks
  // this lookup, and the same goes for 904 below.
  const general = nodes.get(901)!;
  await installDatabases(page, 901, general);
  await installSchedules(page, 901);
  await installPorts(page, 901, general);
  addSampleDatabases(general);
  installEnvironments(general);
  addSampleBackups(general, 'php-blog');
  const crashing = general.containers.run({ name: 'crashing-app', image: 'nginx:1.29.4' });
  crashing.state = 'restarting';
  crashing.log += 'nginx: [emerg] host not found in upstream "app" in /etc/nginx/conf.d/default.conf:3\n';
  // Only 904 gets instances; 905 has the same type but receives none here.
  for (const instance of INSTANCES) nodes.get(904)!.virt.add(instance);

  await setUpL2(page, [901, 903]);
  await installDnsSwitch(page);
  await installSites(page, 901, general, l2);
}
