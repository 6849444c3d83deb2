import { useRoute, useRouter, type RouteLocation, type Router } from 'vue-router';

let clearing = false;
let destination: RouteLocation | undefined;

/** Notes where the window is on its way to. */
export function followNavigation(router: Router): void {
  router.beforeEach((to) => void (destination = to));
  router.afterEach((to) => {
    if (destination === to) destination = undefined;
  });
}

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
  // The operator may have pressed another page already, which this must not call off.
  if (!destination && Object.keys(useRoute().query).length) {
    clearing = true;
    void useRouter()
      .replace({ query: {} })
      .finally(() => (clearing = false));
  }
  return values;
}

/** Returns how to create the page anew, without its first selection. */
export function usePageRestart(): () => void {
  const router = useRouter();
  return () => {
    if (!destination) void router.replace({ query: {}, force: true });
  };
}
