import { agent, type RequestOptions } from '@/lib/agent';

/** The reply as it came: this path has no envelope. */
export const requestVersion = (nodeId: number, options: string | RequestOptions) =>
  agent(nodeId).raw('GET', '/version', options);
