import { good, type Family } from './routes';

/** Where a node reports to. */
export const l2Link: Family = ({ answer }) => {
  let link: Record<string, unknown> | undefined;
  const change = (changes?: object) => {
    link = changes && { enabled: true, ...link, ...changes, updated_at: new Date().toISOString() };
    return good(link);
  };

  answer('GET /l2/config', () => good(link));
  answer('PUT /l2/config', ({ body }) => change(body));
  answer('PATCH /l2/config', ({ body }) => change(body));
  answer('DELETE /l2/config', () => change());
};
