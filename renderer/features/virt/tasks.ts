import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import type { TaskRef } from './api';

/** Shows the task that a request starts on a node, and returns the request's result. */
export async function followTask<Result extends TaskRef>(nodeId: string, request: Promise<Result>) {
  const result = await request;
  useTaskMonitor().open(result?.taskId, nodeId);
  return result;
}
