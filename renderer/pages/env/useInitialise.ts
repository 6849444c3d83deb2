import { replyBehind } from '@/lib/agent';
import { isLegacyAgentResponse } from '@/lib/useAgentCompat';
import { initialise } from './api';
import type { Environment } from './types';
import { useEnvTask } from './useEnvTask';

const FIRST_TIME = '初始化将把容器切换为托管模式，期间会短暂重建容器。是否继续？';
const TAKE_OVER = '切换托管模式将用 KVR 启动脚本接管容器，期间会短暂重建容器。是否继续？';

/** Switches a container from the mode that it is in to managed mode, for its card and its overview alike. */
export function useInitialise(reload: () => unknown, onLegacyAgent?: (env: Environment) => void) {
  async function start(env: Environment) {
    try {
      return await initialise(env);
    } catch (failure) {
      if (env.kind.legacy && isLegacyAgentResponse(replyBehind(failure))) onLegacyAgent?.(env);
      throw failure;
    }
  }

  return useEnvTask<[env: Environment, mode?: string]>(start, {
    confirm: (_env, mode) => ({ text: mode === 'pending' ? FIRST_TIME : TAKE_OVER }),
    key: ({ nodeId, containerName }) => `${nodeId}/${containerName}`,
    withoutTask: { success: '初始化成功', reload },
  });
}
