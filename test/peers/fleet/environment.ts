import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { PeerContainer } from './container-engine';
import { good, Refusal, type Call, type Peer } from './routes';

/** A container of one kind, as its routes see it. */
export type PeerEnvironment = ReturnType<typeof environmentOf>;

/** Its state is files in its data folder: they outlive a new container, and the file manager reaches them. */
export function environmentOf({ root, tasks }: Pick<Peer, 'root' | 'tasks'>, container: PeerContainer) {
  const place = (path: string) => join(root, container.settings.name, path);
  const has = (path: string) => existsSync(place(path));
  const read = (path: string) => (has(path) ? readFileSync(place(path), 'utf8') : undefined);

  function write(path: string, text: string): void {
    mkdirSync(dirname(place(path)), { recursive: true });
    writeFileSync(place(path), text);
  }

  return {
    container,
    place,
    has,
    read,
    write,
    readJson: <Value>(path: string, fallback: Value): Value =>
      has(path) ? JSON.parse(read(path)!) : fallback,
    writeJson: (path: string, value: unknown) => write(path, `${JSON.stringify(value, null, 2)}\n`),
    requireRunning(): void {
      if (!container.running) throw new Refusal('容器未运行', 400);
    },
    /** Starts a task, and returns the data of the reply that names it. */
    task: (type: string, done: () => void) => ({
      taskId: tasks.start(type, { name: `${type} ${container.settings.name}`, milliseconds: 500, done }),
    }),
  };
}

/** `route('GET status', (environment) => data)` answers `GET /<kind>/:name/status` for the containers of that kind. */
export const environmentRoutes =
  (peer: Peer, kind: string) =>
  (route: string, dataOf: (environment: PeerEnvironment, body: Call['body']) => unknown) => {
    const [method, subpath] = route.split(' ');
    peer.answer(`${method} /${kind}/:name/${subpath}`, ({ params, body }) => {
      const container = peer.containers.get(params.name);
      if (container.settings.labels['kvr.kind'] !== kind) throw new Refusal(`容器不是 ${kind} 环境`, 400);
      return good(dataOf(environmentOf(peer, container), body));
    });
  };
export type EnvironmentRoute = ReturnType<typeof environmentRoutes>;
