const IPV4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const IPV6 = /^\[?[\da-f:]+\]?$/i;
const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;

/** A path is dropped from a pasted address, but whoever types "a/b" does not mean "a". */
function refusePath(typed: string): void {
  if (!SCHEME.test(typed) && /[/?#\\]./.test(typed)) throw new Error(`“${typed}”不是有效的域名或地址`);
}

/** The form of a typed host name that certificates, sites and DNS records need: 例子.测试 is xn--fsqu00a.xn--0zwm56d. */
export function toASCIIHost(host: string | null | undefined): string {
  const given = (host ?? '').trim();
  refusePath(given);
  const typed = given.replace(SCHEME, '');
  if (!typed || IPV4.test(typed) || IPV6.test(typed)) return typed;
  try {
    // Against the standard, Chromium encodes the star of a wildcard.
    return new URL(`http://${typed}`).hostname.replaceAll('%2A', '*');
  } catch {
    return typed;
  }
}

/** The same for the host of a connection. A port stays, so that nothing connects elsewhere than was typed. */
export function toASCIIAddress(address: string): string {
  const given = address.trim();
  refusePath(given);
  const [, host = given, port = ''] = /^((?:[a-z]+:\/\/)?[^/]*[^:/])(:\d+)(?:[/?#].*)?$/i.exec(given) ?? [];
  return toASCIIHost(host) + port;
}
