/** The host of "host:port", an IPv6 address without its brackets. */
export const hostOf = (address: string) => address.replace(/:\d+$/, '').replace(/^\[(.*)\]$/, '$1');
