const IPV6 = /^[\da-f.]*:[\da-f:.]*$/i;

/** A name or an address in the one form in which it can be compared. */
function canonical(name: string): string {
  const url = `http://${IPV6.test(name) ? `[${name}]` : name}`;
  return URL.canParse(url) ? new URL(url).hostname : name;
}

/** Those of a site's domains that its certificate does not cover. A wildcard stands for one label. */
export function missingNames(domains: string[], certified: string[]): string[] {
  const covered = new Set(certified.map(canonical));
  return domains.filter((domain) => {
    const name = canonical(domain);
    return !covered.has(name) && !covered.has(canonical(name.replace(/^[^.]+/, '*')));
  });
}
