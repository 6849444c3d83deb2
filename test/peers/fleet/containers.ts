import { good, type Family } from './routes';

export const containers: Family = ({ answer }) => {
  answer('GET /containers/:name/stats', () => {
    const memUsage = Math.round((300 + Math.random() * 100) * 2 ** 20);
    const memLimit = 2 ** 30;
    return good({
      running: true,
      cpuPercent: Math.random() * 40,
      memUsage,
      memLimit,
      memPercent: (memUsage / memLimit) * 100,
    });
  });
};
