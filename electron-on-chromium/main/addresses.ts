// Reads addresses that come from Chromium. `new URL` throws on some that Chromium takes (http://xn--a.localhost/), and
// is not needed: Chromium has already put them in canonical form.

const WEB_ADDRESS = /^(https?):\/\/(?:[^/@]*@)?((\[[^\]]+\]|[^/:]+)(?::(\d+))?)/;

export const protocolOf = (url: string) => url.slice(0, url.indexOf(':') + 1);

/** "null" for an address that is not on the web. */
export function originOf(url: string): string {
  const [, scheme, host] = WEB_ADDRESS.exec(url) ?? [];
  return host ? `${scheme}://${host}` : 'null';
}

/** The server of an https or wss address. */
export function secureServerOf(url: string) {
  const [, , , hostname = '', port = 443] = WEB_ADDRESS.exec(url.replace(/^wss:/, 'https:')) ?? [];
  return { hostname, port: Number(port) };
}
