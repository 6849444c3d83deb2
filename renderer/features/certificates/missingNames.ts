import { canonicalHost } from '@/lib/canonicalHost';

/** Those of a site's domains that its certificate does not cover. A wildcard stands for one label. */
export function missingNames(domains: string[], certified: string[]): string[] {
  const covered = new Set(certified.map(canonicalHost));
  return domains.filter((domain) => {
    const name = canonicalHost(domain);
    return !covered.has(name) && !covered.has(canonicalHost(name.replace(/^[^.]+/, '*')));
  });
}
