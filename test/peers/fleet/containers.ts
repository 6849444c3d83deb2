/*
 * Answers the requests that list, create, start, stop, delete and watch one node's containers. The
 * state lives in the shared `containers` store, and the helpers derive addresses, port texts and
 * status from it anew for each reply. Creating has two stages: the request refuses a bad or taken
 * name at once, while the container and its volume folders come into being when the task calls
 * `done`. Deleting needs an exited container, and leaves its data folder unless asked to purge it.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { ContainerSettings, PeerContainer } from './container-engine';
import { placeIn } from './data-root';
import { good, Refusal, type Family } from './routes';

/**
 * One leading character plus 2 to 63 more make the 3 to 64 that the refusal names.
 */
const VALID_NAME = /^[a-zA-Z0-9][a-zA-Z0-9_.-]{2,63}$/;

/** The wrapper scripts that these images put before the command. */
const ENTRYPOINTS: Record<string, string[] | undefined> = {
  node: ['docker-entrypoint.sh'],
  'oven/bun': ['/usr/local/bin/docker-entrypoint.sh'],
  'eclipse-temurin': ['/__cacert_entrypoint.sh'],
};

/**
 * Empty for paused and restarting containers too, since `running` is true in the state "running"
 * alone.
 */
const addressOf = ({ running, ip, settings }: PeerContainer) =>
  running && !['host', 'none'].includes(settings.networkMode) ? ip : '';

/** By the networks' names, whichever of them the container was created in. */
function addressesOf(container: PeerContainer): Record<string, string> {
  const address = addressOf(container);
  if (!address) return {};
  const names = [container.settings.network || 'bridge', ...container.furtherNetworks].toSorted();
  return Object.fromEntries(names.map((name) => [name, address]));
}

/**
 * `index` counts every entry of `ports`, those with a fixed host port included, because
 * `setRunning` reserves one number per entry. With `chosenPort` 32768, a second entry without a
 * host port shows 32769.
 */
const portTexts = ({ settings: { ports, networkMode }, chosenPort }: PeerContainer) =>
  Object.entries(ports).flatMap(([port, bindings], index) => {
    const target = port.includes('/') ? port : `${port}/tcp`;
    if (!bindings.length || networkMode === 'host') return [target];
    return bindings.map(({ hostIp, hostPort }) => `${hostIp}:${hostPort || chosenPort + index}->${target}`);
  });

/** As the engine words it for people. */
function statusOf({ state, startedAt }: PeerContainer): string {
  if (state === 'exited') return 'Exited (0)';
  // Ages round down: 59 stays "59 seconds", 119 becomes "1 minutes" and 7199 "1 hours".
  const seconds = Math.floor((performance.now() - startedAt) / 1000);
  const age =
    seconds < 60
      ? `${seconds} seconds`
      : seconds < 3600
        ? `${Math.floor(seconds / 60)} minutes`
        : `${Math.floor(seconds / 3600)} hours`;
  if (state === 'restarting') return `Restarting (1) ${age} ago`;
  return state === 'paused' ? `Up ${age} (Paused)` : `Up ${age}`;
}

/**
 * With `rootMount`, each volume shows the container's whole data folder as its source. The wrapper
 * script is found by the image without its tag, so "oven/bun:1" matches "oven/bun"; other images
 * show their `cmd` alone.
 */
function listEntry(container: PeerContainer) {
  const { settings, running, state, created } = container;
  const { name, image, labels } = settings;
  return {
    name,
    image,
    state,
    status: statusOf(container),
    ips: addressesOf(container),
    ports: running ? portTexts(container) : [],
    mounts: settings.volumes.map((destination) => ({
      source: `/data/www/${name}${settings.rootMount ? '' : destination}`,
      destination,
      mode: 'rw',
    })),
    command: [...(ENTRYPOINTS[image.split(':')[0]!] ?? []), ...settings.cmd].join(' '),
    created,
    managedBy: labels['managed-by'] ?? '',
    labels,
  };
}

/** Files of most images. A volume is a folder, which the engine cannot mount onto them. */
const FILES = ['/etc/localtime', '/etc/timezone'];

/** Why the engine refuses to create or start such a container. */
function refusalOf({ restartPolicy, ports = {}, volumes = [] }: Partial<ContainerSettings>) {
  // The first reason found wins; undefined means that there is none.
  if (restartPolicy && restartPolicy.maximumRetryCount > 0 && restartPolicy.name !== 'on-failure')
    return "maximum retry count can only be used with 'on-failure'";
  // "80" and "53/udp" pass; "80-90" and "http" do not.
  const port = Object.keys(ports).find((text) => !/^\d+(\/(tcp|udp|sctp))?$/.test(text));
  if (port) return `invalid port specification: "${port}"`;
  const file = volumes.find((volume) => FILES.includes(volume));
  return file && `error mounting to rootfs at "${file}": not a directory`;
}

/** A node starts without containers; a test adds its own with `containers.run`. */
export const containerRoutes: Family = ({ answer, containers, tasks, root }) => {
  const dataFolder = (name: string) => join(root, name);

  answer('GET /containers', () => good({ containers: containers.all().map(listEntry) }));

  answer('GET /containers/:name/inspect', ({ params }) => {
    const container = containers.get(params.name);
    const { settings } = container;
    return good({ ...settings, user: settings.runAsRoot ? '0:0' : '', containerIp: addressOf(container) });
  });

  answer('POST /containers/create', ({ body }) => {
    const { name, image, update } = body;
    if (!VALID_NAME.test(name)) throw new Refusal('容器名称只能包含字母、数字和 . _ -，长度 3 到 64', 400);
    if (!image) throw new Refusal('镜像不能为空', 400);
    // Called for its 404 alone; the task replaces the container later.
    if (update) containers.get(name);
    else if (containers.has(name)) throw new Refusal(`容器已存在: ${name}`, 409);

    // An engine refusal travels in `fails`, so the client still gets a `taskId` and learns the
    // reason from the task.
    const taskId = tasks.start(update ? 'container-update' : 'container-create', {
      name: `${update ? '更新' : '创建'}容器 ${name}`,
      milliseconds: 1500,
      fails: refusalOf(body),
      done() {
        // `run` returns completed settings, so `volumes` is a list even if the body has none. For
        // "web1" with the volume "/data" this makes web1/data, or just web1 with `rootMount`.
        // Folders that an update finds in place are no error.
        const { volumes, rootMount } = containers.run(body).settings;
        for (const volume of volumes)
          mkdirSync(placeIn(dataFolder(name), rootMount ? '' : volume), { recursive: true });
      },
    });
    return good({ taskId });
  });

  for (const verb of ['start', 'stop']) {
    answer(`POST /containers/:name/${verb}`, ({ params }) => {
      // A stop turns any state into "exited", paused and restarting included, which is what the
      // delete route requires.
      const container = containers.get(params.name);
      // Starting any other one does nothing, and is no error.
      if (verb === 'stop' || container.state === 'exited') containers.setRunning(container, verb === 'start');
      return good();
    });
  }

  answer('DELETE /containers/:name', ({ params, query }) => {
    const { state, settings } = containers.get(params.name);
    if (state !== 'exited') throw new Refusal('容器正在运行，无法删除', 409);
    containers.remove(settings.name);
    // Otherwise the folder stays, and a new container of the same name finds its files there.
    if (query.get('purgeData') === 'true')
      rmSync(dataFolder(settings.name), { recursive: true, force: true });
    return good();
  });

  answer('GET /containers/:name/logs', ({ params }) => good({ logs: containers.get(params.name).log }));
  answer('GET /containers/:name/logs/raw', ({ params, response }) => {
    const { log } = containers.get(params.name);
    // The header counts bytes, which outnumber the characters once the log holds non-ASCII text.
    response.writeHead(200, { 'content-type': 'text/plain', 'content-length': Buffer.byteLength(log) });
    response.end(log);
  });
  answer('DELETE /containers/:name/logs', ({ params }) => {
    containers.get(params.name).log = '';
    return good();
  });

  answer('GET /containers/:name/stats', ({ params }) => {
    const { running, settings } = containers.get(params.name);
    // A `memory` of 0 means no limit was set, so 1 GiB serves as the base.
    const memLimit = settings.memory || 2 ** 30;
    // Drawn once so that usage and percentage agree: 35 percent of 1 GiB gives 375809638 bytes.
    const memPercent = running ? 30 + Math.random() * 10 : 0;
    return good({
      running,
      cpuPercent: running ? Math.random() * 40 : 0,
      memUsage: Math.round((memLimit * memPercent) / 100),
      memLimit,
      memPercent,
    });
  });
};
