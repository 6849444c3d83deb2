import type { Family } from './routes';

export const version =
  (product: string): Family =>
  ({ answer }) => {
    answer('GET /version', () => ({ version: '2.4.1', product }));
  };
