import { canBeStopped } from '@/features/containers/api';
import type { ContainerInspectRecord } from '@/features/containers/types';
import { readServerStatus } from '@/features/databases/api';
import { findContainer } from '@/features/databases/findContainer';
import type { DatabaseServerStatus, DiscoveredInstance, Instance } from '@/features/databases/types';
import type { Engine } from './engines';
import { readStoredPassword } from './passwords';

/** A server that is starting is asked for six minutes at most. */
export const POLL_INTERVAL = 10_000;
export const POLL_MAX_TIMES = 36;

export type Phase =
  | 'loading'
  | 'failed'
  | 'noContainer'
  | 'containerStopped'
  | Engine['startingPhase']
  | 'noCredential'
  | 'authFailed'
  | 'ready';

/** What a check learnt, as far as it got. */
export interface Finding {
  inspectData?: ContainerInspectRecord | null;
  rootPassword: string;
  status?: DatabaseServerStatus;
  /** The container keeps crashing or is paused, so it does not run and has to be stopped all the same. */
  isStuck?: boolean;
  /** What ended the check early. */
  failure?: unknown;
}

/** One that runs if there is any, and among those the engine's preferred one. */
export function chooseInstance({ preferredContainer }: Engine, found: DiscoveredInstance[]): string {
  const running = found.filter((entry) => entry.running);
  const candidates = running.length ? running : found.filter((entry) => entry.exists);
  return (candidates.find(({ name }) => name === preferredContainer) ?? candidates[0])?.name ?? '';
}

/** A container that can be inspected counts as running until the agent says otherwise. */
export const isRunning = ({ inspectData, status }: Finding) =>
  status ? status.running === true : !!inspectData && inspectData.running !== false;

/** Whether a check got as far as all that the server's settings go by. A refused status is no obstacle to them. */
export const knowsSettings = (
  { needsRootPassword }: Engine,
  { inspectData, rootPassword, failure }: Finding,
) => !failure || !!(needsRootPassword ? rootPassword : inspectData);

export async function checkInstance(engine: Engine, instance: Instance): Promise<Finding> {
  const finding: Finding = { rootPassword: '' };
  try {
    finding.inspectData = await findContainer(instance);
    if (isRunning(finding)) {
      if (engine.needsRootPassword) {
        finding.rootPassword = await readStoredPassword(engine, instance);
        if (!finding.rootPassword) return finding;
      }
      finding.status = await readServerStatus({ ...instance, password: finding.rootPassword });
    }
    if (!isRunning(finding)) finding.isStuck = await canBeStopped(instance);
    return finding;
  } catch (failure) {
    return { ...finding, failure };
  }
}

export function phaseOf(engine: Engine, finding: Finding): Phase {
  const { rootPassword, status = {}, failure } = finding;
  if (failure) return 'failed';
  if (!isRunning(finding)) return 'containerStopped';
  if (engine.isStarting(status)) return engine.startingPhase;
  if (engine.needsRootPassword && !rootPassword) return 'noCredential';
  return engine.isReady(status) ? 'ready' : 'authFailed';
}
