/** Host and port of an address, which may be an IPv6 one; no port when it names none. */
export function splitAddress(address: string): { host: string; port?: string } {
  const [, host = address, port] = /^(\[.+\]|[^:]+):(\d{1,5})$/.exec(address) ?? [];
  return { host: host.replace(/^\[(.+)\]$/, '$1'), port };
}
