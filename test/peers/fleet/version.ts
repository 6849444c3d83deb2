import { good, type Family } from './routes';

export const version =
  (product: string): Family =>
  ({ answer, tasks }) => {
    answer('GET /version', () => ({ version: '2.4.1', product }));
    answer('POST /update', () => good({ taskId: tasks.start('update') }));
  };
