import { useRoute, useRouter } from 'vue-router';

let clearing = false;

/** Whether the navigation under way only takes away a query that its page has used: the page stays. */
export const isClearingQuery = () => clearing;

/** For a page that opens with a first selection: the named keys of its query, as empty texts when missing. */
export function useRouteQuery<Key extends string>(...keys: Key[]): Record<Key, string> {
  const { query } = useRoute();
  return Object.fromEntries(keys.map((key) => [key, String(query[key] ?? '')])) as Record<Key, string>;
}

/** The same, and the query leaves the address: for editors, which must not start over on a return to their tab. */
export function useRouteQueryOnce<Key extends string>(...keys: Key[]): Record<Key, string> {
  const values = useRouteQuery(...keys);
  if (Object.keys(useRoute().query).length) {
    clearing = true;
    void useRouter()
      .replace({ query: {} })
      .finally(() => (clearing = false));
  }
  return values;
}
