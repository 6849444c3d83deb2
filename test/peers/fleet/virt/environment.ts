import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { good, Refusal, type Family } from '../routes';
import { timeText } from './host';

const SAMPLE_DISCS = ['debian-13-netinst.iso', 'virtio-win.iso'];

export const virtEnvironment: Family = ({ answer, tasks, virt, root }) => {
  let installId = '';

  function install() {
    const task = tasks.get(installId);
    return task && { state: task.status, progress: task.progress, message: task.message, task_id: task.id };
  }

  function becomeReady() {
    virt.isReady = true;
    mkdirSync(join(root, 'virt-iso'), { recursive: true });
    for (const name of SAMPLE_DISCS) writeFileSync(join(root, 'virt-iso', name), Buffer.alloc(2 ** 20));
  }

  answer('GET /virt/env', () =>
    good({
      ready: virt.isReady,
      install: install(),
      daemon: { type: virt.isReady ? 'incus' : '', active: virt.isReady },
      os: { supported: true, pretty_name: 'Debian GNU/Linux 13 (trixie)' },
      checked_at: timeText(),
      profile: {
        cpu_model: 'AMD EPYC 7B13 64-Core Processor',
        cores: 8,
        memory_mb: 15_988,
        disk_total_gb: 200,
        kernel: '6.12.43+deb13-amd64',
        arch: 'x86_64',
      },
      kvm: { cpu_flag: true, module_loadable: true, device: true },
    }),
  );

  answer('POST /virt/env/init', () => {
    if (virt.isReady) throw new Refusal('Incus 已初始化', 409);
    if (install()?.state === 'running') throw new Refusal('初始化正在进行中', 409);
    installId = tasks.start('virt-init', {
      cancellable: false,
      milliseconds: 3 * virt.taskMilliseconds,
      done: becomeReady,
    });
    return good({ taskId: installId });
  });
};
