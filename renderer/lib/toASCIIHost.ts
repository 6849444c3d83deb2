const IPV4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const IPV6 = /^\[?[\da-f:]+\]?$/i;
const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;

/** The form of a typed host name that certificates, sites and DNS records need: 例子.测试 is xn--fsqu00a.xn--0zwm56d. */
export function toASCIIHost(host: string | null | undefined): string {
  const typed = (host ?? '').trim().replace(SCHEME, '');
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
  const [, host = address, port = ''] =
    /^((?:[a-z]+:\/\/)?[^/]*[^:/])(:\d+)(?:[/?#].*)?$/i.exec(address.trim()) ?? [];
  return toASCIIHost(host) + port;
}
