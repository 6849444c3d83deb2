import { useRoute, useRouter } from 'vue-router';

let clearing = false;

/** Whether the navigation under way only takes away a query that its page has used: the page stays. */
export const isClearingQuery = () => clearing;

/**
 * For a page that opens with a first selection: answers the named keys of its query (empty texts when missing)
 * and takes the query out of the address, so that coming back to the tab starts afresh.
 */
export function useRouteQueryOnce<Key extends string>(...keys: Key[]): Record<Key, string> {
  const router = useRouter();
  const { query } = useRoute();
  const values = Object.fromEntries(keys.map((key) => [key, String(query[key] ?? '')]));
  if (Object.keys(query).length) {
    clearing = true;
    void router.replace({ query: {} }).finally(() => (clearing = false));
  }
  return values as Record<Key, string>;
}
