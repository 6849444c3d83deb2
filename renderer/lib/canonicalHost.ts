const IPV6 = /^[\da-f.]*:[\da-f:.]*$/i;

/** A name or an address in the one form in which it can be compared. */
export function canonicalHost(host: string): string {
  const url = `http://${IPV6.test(host) ? `[${host}]` : host}`;
  return URL.canParse(url) ? new URL(url).hostname : host;
}
