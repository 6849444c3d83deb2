/*
 * Imitates a Redis server through the state of the container "redis" and a few variables. The
 * password exists twice: the one last set, and the one the server read at its latest start. Status
 * and flush compare the two, so a new password breaks the login until the container is started
 * again. Config changes show at once.
 */
import { good, Refusal, type Family } from './routes';

const REDIS = '/dbmanage/redis/redis';

/** The server of the container "redis". It reads its password only when the container starts. */
export const redisRoutes: Family = ({ answer, containers }) => {
  const config: Record<string, string> = {
    save: '3600 1 300 100 60 10000',
    appendonly: 'no',
    appendfsync: 'everysec',
    maxmemory: '0',
    'maxmemory-policy': 'noeviction',
  };
  let password = '';
  let loaded = { password, startedAt: 0 };
  let usedMemoryHuman = '48.21M';

  // Notices a restart by a changed startedAt, and only when called. That is the moment the server
  // takes over the password last set.
  function passwordInForce(): string {
    const { startedAt } = containers.get('redis');
    if (loaded.startedAt !== startedAt) loaded = { password, startedAt };
    return loaded.password;
  }
  const canLogIn = () => containers.get('redis').running && passwordInForce() === password;

  answer(`POST ${REDIS}/status`, () => {
    // Has to come before the calls that get the container, which expect it to exist.
    if (!containers.has('redis')) return good({ status: { containerExists: false, running: false } });
    const { running } = containers.get('redis');
    const authValid = canLogIn();
    const { 'maxmemory-policy': maxmemoryPolicy, ...rest } = config;
    const info = {
      version: '8.8.2',
      connectedClients: '3',
      usedMemoryHuman,
      usedMemoryPeakHuman: '52.07M',
      keyspaceHits: '9120',
      keyspaceMisses: '480',
      uptimeInDays: '12',
    };
    return good({
      status: { containerExists: true, running, reachable: running, authRequired: !!password, authValid },
      ...(authValid && { info }),
      config: { ...rest, maxmemoryPolicy },
      password,
    });
  });

  answer(`POST ${REDIS}/flush`, () => {
    if (!canLogIn()) throw new Refusal('无法连接 Redis');
    usedMemoryHuman = '1.02M';
    return good();
  });

  answer(`POST ${REDIS}/password`, ({ body }) => {
    // An empty password is accepted and turns authentication off, as authRequired in the status
    // shows.
    if (!/^(\S{8,128})?$/.test(body.newPassword)) throw new Refusal('密码需 8-128 位且不含空白字符', 400);
    // A start that no request has seen yet read the password that is now replaced.
    passwordInForce();
    password = body.newPassword;
    return good();
  });

  answer(`POST ${REDIS}/config`, ({ body }) => {
    // Looks through the whole body first, so one unknown key or one value that isn't a string
    // leaves the config untouched.
    const unknown = Object.keys(body).find((key) => !(key in config) || typeof body[key] !== 'string');
    if (unknown) throw new Refusal(`不支持的配置项: ${unknown}`, 400);
    Object.assign(config, body);
    return good();
  });
};
