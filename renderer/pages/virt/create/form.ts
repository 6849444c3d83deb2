import { LONGEST_NAME, MEMORY_FIELD, NAME_RE, PORT_FIELD } from '@/features/virt/fields';
import {
  entriesOf,
  hasBothPorts,
  listenerConflict,
  type PortEntry,
  type PortRow,
} from '@/features/virt/ports';
import { isMachine } from '@/features/virt/types';
import { preferred, VIRT_IMAGE_CATALOG } from './catalogue';

export const LONGEST_PASSWORD = 128;
const MOST_PORT_ROWS = 32;

export interface InstanceForm {
  name: string;
  type: 'container' | 'virtual-machine';
  start: boolean;
  /** A blank disk in place of an image. */
  empty: boolean;
  mirror: string;
  distro: string;
  version: string;
  password: string;
  ports: PortRow[];
  cpu: number | null;
  /** In MiB. */
  memory: number | null;
  diskGB: number | null;
}

export function defaultForm(): InstanceForm {
  const distro = preferred(VIRT_IMAGE_CATALOG);
  return {
    name: '',
    type: 'container',
    start: true,
    empty: false,
    mirror: 'kivoran',
    distro: distro.id,
    version: preferred(distro.versions).id,
    password: '',
    ports: [],
    cpu: null,
    memory: null,
    diskGB: null,
  };
}

export const distroOf = (form: InstanceForm) => VIRT_IMAGE_CATALOG.find(({ id }) => id === form.distro);
export const versionOf = (form: InstanceForm) =>
  distroOf(form)?.versions.find(({ id }) => id === form.version);

/** Rows that were entered for a container stay in the form of a machine, but do not count. */
export const hasPorts = (form: InstanceForm) => !form.empty && !isMachine(form);

function nameProblem(name: string): string | undefined {
  if (!name) return '请输入实例名称';
  if (/^\d+$/.test(name)) return '实例名称不能为纯数字';
  if (name.length > LONGEST_NAME || !NAME_RE.test(name))
    return '实例名称无效（1-63 字符，仅字母/数字/连字符，不能以连字符开头或结尾）';
}

function sourceProblem(form: InstanceForm): string | undefined {
  if (form.empty) return isMachine(form) ? undefined : '空白实例仅支持虚拟机';
  if (!versionOf(form)) return '请选择镜像';
  if (!form.password) return '请设置登录密码（cloud-init 注入镜像默认用户）';
  if (form.password.length > LONGEST_PASSWORD) return '密码过长（≤128 字符）';
}

function limitsProblem(form: InstanceForm): string | undefined {
  if ((form.memory ?? Infinity) < MEMORY_FIELD.min) return '内存最小 128MiB';
  if ((form.cpu ?? Infinity) <= 0) return 'CPU 限制需为正整数核数';
  if (isMachine(form) && (form.diskGB ?? Infinity) <= 0) return '磁盘大小需大于 0 GB';
}

const isPort = (port: number | null) => port !== null && port >= PORT_FIELD.min && port <= PORT_FIELD.max;

function portsProblem(rows: PortRow[]): string | undefined {
  if (rows.length > MOST_PORT_ROWS) return '端口映射最多 32 条';
  const earlier: PortEntry[] = [];
  for (const [index, row] of rows.entries()) {
    if (!hasBothPorts(row)) return `端口映射第 ${index + 1} 条未填完整`;
    if (![row.listenPort, row.connectPort].every(isPort)) return `端口映射第 ${index + 1} 条端口范围 1-65535`;
    for (const entry of entriesOf(row)) {
      const conflict = listenerConflict(entry, earlier);
      if (conflict) return conflict;
      earlier.push(entry);
    }
  }
}

/** Returns the first problem, or an empty text. */
export const validate = (form: InstanceForm): string =>
  nameProblem(form.name.trim()) ??
  sourceProblem(form) ??
  limitsProblem(form) ??
  portsProblem(hasPorts(form) ? form.ports : []) ??
  '';

export type CreationRequest = ReturnType<typeof buildPayload>;

/** What is undefined is left out on the way to the agent. */
export function buildPayload(form: InstanceForm) {
  const { type, start, empty, mirror, password, ports, cpu, memory, diskGB } = form;
  return {
    name: form.name.trim(),
    type,
    // A blank disk has nothing to boot: first a disc must be put in.
    start: start && !empty,
    ...(empty ? { empty } : { password, source: { mirror, alias: versionOf(form)?.alias } }),
    ports: hasPorts(form) && ports.length ? ports.flatMap(entriesOf) : undefined,
    limits_cpu: cpu ? String(cpu) : undefined,
    limits_memory: memory ? `${memory}MiB` : undefined,
    disk_size_gb: isMachine(form) && diskGB ? diskGB : undefined,
  };
}
