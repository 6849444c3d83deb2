import { randomBytes } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import { good, Refusal, type Family } from './routes';

/** What the console hands to the L2 master: keys of nodes, credentials of DNS services, contents of sites. */
export const l2Master: Family = ({ answer }) => {
  answer('POST /key/generate', ({ body }) => {
    if (typeof body?.node_id !== 'string') throw new Refusal('缺少参数 node_id');
    return good(undefined, { key: randomBytes(24).toString('hex') });
  });
  answer('POST /credential/save', () => good());
  answer('PUT /caddy/sites/:id/content', async ({ request }) => {
    const content = await buffer(request);
    if (content.readUInt16BE() !== 0x504b) throw new Refusal('不是 ZIP 文件');
    return good();
  });
};
