import type { AppTemplate, AppTemplateField, AppTemplatePort } from '../types';

type Described = 'id' | 'order' | 'name' | 'description' | 'images' | 'detail';
type Derived = 'typeId' | 'nameLocked' | 'network' | 'notice';

/** A template as it is written down: only what differs from the common case. */
export interface Preset
  extends Pick<AppTemplate, Described>, Partial<Omit<AppTemplate, Described | Derived>> {
  /** The beginning of the notice; what follows from the ports and volumes is added. */
  firstUse?: string;
  /** The account that the application comes with. */
  login?: string;
  /** False where the port does not serve a web site. */
  behindCaddy?: boolean;
}

export const TIME_ZONE = { key: 'TZ', value: 'Asia/Shanghai' };

/** Published on the node's loopback only. */
export const port = (containerPort: number, hostPort?: number): AppTemplatePort => ({
  containerPort: String(containerPort),
  hostIp: '127.0.0.1',
  hostPort: String(hostPort ?? ''),
});

export const passwordField = (
  key: string,
  texts?: Pick<AppTemplateField, 'label' | 'description'>,
): AppTemplateField => ({ key, ...texts, type: 'password', autoGenerate: true, required: true });

function noticeOf({ firstUse, login, volumes = [], ports = [], behindCaddy = ports.length > 0 }: Preset) {
  const hostPorts = ports.map(({ hostPort }) => hostPort).filter(Boolean);
  const sentences = [
    login && `初始账号：${login}`,
    firstUse,
    volumes.length > 0 && `数据目录：${volumes.join('、')}`,
    hostPorts.length > 0 && `占用节点端口 ${hostPorts.join('、')}`,
    behindCaddy && '端口默认只发布在节点的 127.0.0.1 上，请通过 Caddy 反向代理访问',
  ];
  return `${sentences.filter(Boolean).join('。')}。`;
}

function complete(typeId: string, { firstUse, login, behindCaddy, ...given }: Preset): AppTemplate {
  return {
    typeId,
    icon: '',
    containerName: '',
    nameLocked: Boolean(given.containerName),
    network: given.networkMode === 'host' ? '' : 'kvr-network',
    networkMode: '',
    command: '',
    runAsRoot: true,
    ports: [],
    volumes: [],
    rootMount: false,
    env: [TIME_ZONE],
    fields: [],
    notice: noticeOf({ ...given, firstUse, login, behindCaddy }),
    ...given,
  };
}

/** The complete templates of one category. */
export const category = (typeId: string, presets: Preset[]) =>
  presets.map((preset) => complete(typeId, preset));
