/*
 * Keeps one link record in memory for each peer and serves it at /l2/config. A change that leaves
 * the link enabled also reports to the L2 master with the stored key, which is how that key gets
 * bound.
 */
import { reportWithKey } from './l2-master';
import { good, type Family } from './routes';
import { siteCertificates } from './site-certificates';

/** Where a node reports to, and its sites' certificates, which may come from there. */
export const l2Link: Family = (peer) => {
  const { answer } = peer;
  let link: Record<string, unknown> | undefined;
  const change = (changes?: object) => {
    // Later spreads win, so a partial change keeps the earlier fields, and "enabled" is true only
    // until something sets it. Without changes the record is dropped.
    link = changes && { enabled: true, ...link, ...changes, updated_at: new Date().toISOString() };
    if (link?.enabled) reportWithKey(String(link.node_id), String(link.agent_key));
    return good(link);
  };

  answer('GET /l2/config', () => good(link));
  answer('PUT /l2/config', ({ body }) => change(body));
  answer('PATCH /l2/config', ({ body }) => change(body));
  answer('DELETE /l2/config', () => change());
  siteCertificates(peer, () => link?.enabled === true);
};
