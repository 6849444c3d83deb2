import { good, type Peer } from '../routes';

/** The reply to a request whose work is a task; `done` is what it leaves behind. */
export const taskReply = ({ tasks, virt }: Peer, type: string, done: () => void, more: object = {}) =>
  good({ taskId: tasks.start(type, { milliseconds: virt.taskMilliseconds, done }), ...more });
