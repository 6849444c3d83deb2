export interface Service {
  /** As the node's service manager knows it. */
  name: string;
  title: string;
  /** In messages. */
  label: string;
  restart: string;
  hint?: string;
}

/** The service that runs the operator's containers or machines, and the node's agent. */
export interface NodeServices {
  runtime: Service;
  agent: Service;
}

export const DOCKER_NODE: NodeServices = {
  runtime: { name: 'docker', title: 'Docker 服务', label: 'Docker', restart: '重启 Docker' },
  agent: { name: 'kvr', title: '被控服务 (kvr)', label: '被控服务', restart: '重启被控' },
};

export const INCUS_NODE: NodeServices = {
  runtime: {
    name: 'incus',
    title: '虚拟化服务 (Incus)',
    label: '虚拟化服务',
    restart: '重启 Incus',
    hint: 'Incus 为 socket 激活：显示"已停止"但服务可正常响应属正常现象；重启不影响运行中的实例',
  },
  agent: { name: 'kvr-vm', title: '被控服务 (kvr-vm)', label: '被控服务', restart: '重启被控' },
};
