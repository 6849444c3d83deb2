export interface Service {
  /** As the node's service manager knows it. */
  name: string;
  title: string;
  /** In messages. */
  label: string;
  restart: string;
  hint?: string;
  /** When its state cannot be read. */
  readFailedText: string;
}

export interface ServiceState {
  active: boolean;
  /** Starts with the machine. */
  enabled: boolean;
}

export interface NodeKind {
  /** What runs the operator's containers or machines, and the node's agent. */
  services: [runtime: Service, agent: Service];
  /** What cannot be read is told by toast, too. */
  toastOnFailure: boolean;
}

export const DOCKER_NODE: NodeKind = {
  services: [
    {
      name: 'docker',
      title: 'Docker 服务',
      label: 'Docker',
      restart: '重启 Docker',
      readFailedText: '获取 Docker 服务状态失败',
    },
    {
      name: 'kvr',
      title: '被控服务 (kvr)',
      label: '被控服务',
      restart: '重启被控',
      readFailedText: '获取被控服务状态失败',
    },
  ],
  toastOnFailure: true,
};

export const INCUS_NODE: NodeKind = {
  services: [
    {
      name: 'incus',
      title: '虚拟化服务 (Incus)',
      label: '虚拟化服务',
      restart: '重启 Incus',
      hint: 'Incus 为 socket 激活：显示"已停止"但服务可正常响应属正常现象；重启不影响运行中的实例',
      readFailedText: '获取虚拟化服务状态失败',
    },
    {
      name: 'kvr-vm',
      title: '被控服务 (kvr-vm)',
      label: '被控服务',
      restart: '重启被控',
      readFailedText: '获取被控服务状态失败',
    },
  ],
  toastOnFailure: false,
};
