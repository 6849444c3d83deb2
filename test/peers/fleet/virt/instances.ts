import { good, Refusal, type Family } from '../routes';
import { isMachine, isRunning, timeText, type Instance } from './host';
import { cacheImage } from './images';
import { taskReply } from './task';

const liveFigures = (instance: Instance) =>
  isRunning(instance)
    ? {
        cpu_percent: 2.5,
        cpu_time_sec: 184.26,
        memory_mb: 600,
        processes: 23,
        rx_bytes: 48_213_770,
        tx_bytes: 1_310_720,
        ipv4: [instance.address],
      }
    : { cpu_percent: -1 };

function factsOf(instance: Instance) {
  const { name, type, status, image_os, image_release, image_variant } = instance;
  const { created_at, limit_cpu, limit_memory, snapshots } = instance;
  return {
    ...{ name, type, status, image_os, image_release, image_variant },
    ...{ created_at, limit_cpu, limit_memory, snapshot_count: snapshots.length },
  };
}

function detailOf(instance: Instance) {
  const { last_used_at, auto_start, root_disk, initial_user, initial_password, ports, nics } = instance;
  return {
    ...factsOf(instance),
    ...{ last_used_at, auto_start, root_disk, initial_user, initial_password, ports, nics },
    state: liveFigures(instance),
  };
}

export const virtInstances: Family = (peer) => {
  const { answer, virt } = peer;

  answer('GET /virt/instances', () => {
    virt.requireReady();
    return good({ instances: virt.all().map((one) => ({ ...factsOf(one), ...liveFigures(one) })) });
  });

  answer('POST /virt/instances', ({ body }) => {
    virt.requireReady();
    virt.requireFreeName(body.name);
    const [os = '', release = '', variant = ''] = body.source?.alias.split('/') ?? [];
    return taskReply(peer, 'virt-create', () => {
      if (os) cacheImage(virt, { os, release, variant, type: body.type });
      virt.add({
        name: body.name,
        type: body.type,
        status: body.start ? 'Running' : 'Stopped',
        image_os: os,
        image_release: release,
        image_variant: variant,
        limit_cpu: body.limits_cpu ?? '',
        limit_memory: body.limits_memory ?? '',
        initial_user: os === 'rockylinux' ? 'rocky' : os,
        initial_password: body.password ?? '',
        ignoresPowerButton: Boolean(body.empty),
        ports: (body.ports ?? []).map((port: object, index: number) => ({ name: `port${index}`, ...port })),
        ...(body.disk_size_gb && { root_disk: { pool: 'default', size: `${body.disk_size_gb}GiB` } }),
      });
    });
  });

  answer('GET /virt/instances/:name', ({ params }) => good(detailOf(virt.get(params.name))));

  answer('DELETE /virt/instances/:name', ({ params, query }) => {
    const { name, status } = virt.get(params.name);
    if (status !== 'Stopped' && query.get('force') !== '1') throw new Refusal('实例未停止', 409);
    return taskReply(peer, 'virt-delete', () => virt.remove(name));
  });

  answer('PUT /virt/instances/:name/state', ({ params, body: { action, force } }) => {
    const instance = virt.get(params.name);
    if (isRunning(instance) === (action === 'start'))
      throw new Refusal(isRunning(instance) ? '实例已在运行' : '实例未运行', 409);
    return taskReply(peer, `virt-${action}`, () => {
      if (action !== 'start' && !force && instance.ignoresPowerButton)
        throw new Error('实例未在限定时间内关机');
      instance.status = action === 'stop' ? 'Stopped' : 'Running';
      instance.last_used_at = timeText();
    });
  });

  answer('PUT /virt/instances/:name/config', ({ params, body }) => {
    const instance = virt.get(params.name);
    instance.limit_cpu = body.limits_cpu ?? instance.limit_cpu;
    instance.limit_memory = body.limits_memory ?? instance.limit_memory;
    instance.auto_start = body.auto_start ?? instance.auto_start;
    if (body.disk_size_gb) instance.root_disk.size = `${body.disk_size_gb}GiB`;
    const resizes = Object.keys(body).some((key) => key !== 'auto_start');
    return good({ apply: resizes && isMachine(instance) && isRunning(instance) ? 'restart' : 'hot' });
  });

  answer('POST /virt/instances/:name/reset-password', ({ params, body: { password } }) => {
    const instance = virt.get(params.name);
    if (!isRunning(instance)) throw new Refusal('实例未运行', 409);
    if (password.length > 128) throw new Refusal('密码过长', 400);
    if (instance.initial_password) instance.initial_password = password;
    return good({ config_synced: Boolean(instance.initial_password) });
  });

  answer('GET /virt/instances/:name/vnc', ({ params }) => {
    const instance = virt.get(params.name);
    return good({ running: isRunning(instance), socket_ok: isRunning(instance) && isMachine(instance) });
  });
};
