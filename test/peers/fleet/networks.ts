/*
 * Keeps a node's list of networks and counts the containers on each from the shared container
 * store at every request. Nothing about membership is stored here, so a container that is added,
 * moved or removed shows in the next answer.
 */
import { createHash } from 'node:crypto';
import { good, Refusal, type Family } from './routes';

/** The id follows from the name, so that two nodes hold networks with the same id. */
const newNetwork = (name: string, driver: string, block?: number) => ({
  id: createHash('sha256').update(name).digest('hex'),
  name,
  driver,
  scope: 'local',
  ...(block && { subnet: `172.${block}.0.0/16`, gateway: `172.${block}.0.1`, ipv4: true }),
  ipv6: false,
  internal: false,
  labels: {},
  created: new Date().toISOString(),
});

export const networkRoutes: Family = ({ answer, containers }) => {
  let networks = [
    newNetwork('bridge', 'bridge', 17),
    newNetwork('host', 'host'),
    newNetwork('none', 'null'),
    newNetwork('kvr-network', 'bridge', 18),
  ];
  let nextBlock = 19;

  // A set networkMode takes the place of the network setting. Filtering containers, rather than
  // names, counts a container once even if it lists the network twice.
  const members = (name: string) =>
    containers
      .all()
      .filter(({ settings: { network, networkMode }, furtherNetworks }) =>
        [networkMode || network, ...furtherNetworks].includes(name),
      ).length;

  answer('GET /networks', () =>
    good({ networks: networks.map((network) => ({ ...network, containers: members(network.name) })) }),
  );

  answer('POST /networks', ({ body: { name } }) => {
    // Names must be unique because the id is a hash of the name, and deletion finds a network by
    // id.
    if (networks.some((network) => network.name === name)) throw new Refusal(`网络已存在: ${name}`, 409);
    networks.push(newNetwork(name, 'bridge', nextBlock++));
    return good();
  });

  answer('DELETE /networks/:id', ({ params }) => {
    const network = networks.find(({ id }) => id === params.id);
    if (!network) throw new Refusal('网络不存在', 404);
    if (members(network.name)) throw new Refusal('仍有容器连接到此网络', 409);
    networks = networks.filter((other) => other !== network);
    return good();
  });
};
