import type { RouteLocationRaw } from 'vue-router';
import type { Environment } from './types';

/** The file manager at the folder that holds an environment's project. */
export const fileManagerRoute = ({ kind, nodeId, containerName }: Environment): RouteLocationRaw => ({
  path: '/system/file',
  query: { nodeId, path: `/${containerName}${kind.folder}` },
});
