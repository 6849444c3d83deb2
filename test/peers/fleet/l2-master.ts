import { randomBytes } from 'node:crypto';
import { good, Refusal, type Family } from './routes';

/** What the console hands to the L2 master: keys of nodes and credentials of DNS services. */
export const l2Master: Family = ({ answer }) => {
  answer('POST /key/generate', ({ body }) => {
    if (typeof body?.node_id !== 'string') throw new Refusal('缺少参数 node_id');
    return good(undefined, { key: randomBytes(24).toString('hex') });
  });
  answer('POST /credential/save', () => good());
};
