import { splitAddress } from '@bridge/address';

const IPV4 = /^\d{1,3}(\.\d{1,3}){3}$/;
const IPV6 = /^\[?([\da-f:]+|[\da-f]*:[\da-f:]+%[\w.-]+)\]?$/i;
const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;

/**
 * What stands between the names or addresses of a typed list. The path and the query of a pasted address may hold a
 * comma, unless the next address follows.
 */
export const BETWEEN_NAMES =
  /(?:[\s，、；]|(?<![?#]\S{0,500}|:\/\/[^\s/,;]+\/(?![,;])(?:(?![,;]https?:\/\/)[^\s，、；]){1,500})[,;]|[,;](?=https?:\/\/))+/i;

const invalid = (typed: string) => new Error(`“${typed}”不是有效的域名或地址`);

/** A path is dropped from a pasted address, but whoever types "a/b" does not mean "a", and "a, b" are two names. */
function refuseOthers(typed: string): void {
  const [server = ''] = typed.replace(SCHEME, '').split(/[/?#]/);
  if (BETWEEN_NAMES.test(server) || (!SCHEME.test(typed) && /[/?#\\]./.test(typed))) throw invalid(typed);
}

/** The form of a typed host name that certificates, sites and DNS records need: 例子.测试 is xn--fsqu00a.xn--0zwm56d. */
export function toASCIIHost(host: string | null | undefined): string {
  const given = (host ?? '').trim();
  refuseOthers(given);
  const typed = given.replace(SCHEME, '');
  if (!typed || IPV4.test(typed) || IPV6.test(typed)) return typed;
  const url = `http://${typed}`;
  // Against the standard, Chromium encodes the star of a wildcard.
  const name = URL.canParse(url) ? new URL(url).hostname.replaceAll('%2A', '*') : typed;
  if (/[%,]/.test(name)) throw invalid(given);
  return name;
}

/** The same for the host of a connection. A port stays, so that nothing connects elsewhere than was typed. */
export function toASCIIAddress(address: string): string {
  const given = address.trim();
  refuseOthers(given);
  const [, host = given, port = ''] = /^((?:[a-z]+:\/\/)?[^/]*[^:/])(:\d+)(?:[/?#].*)?$/i.exec(given) ?? [];
  return toASCIIHost(host) + port;
}

/** For a form with a box for each: host and port, where the port was typed behind the host. */
export function splitTypedAddress(address: string): { host: string; port: number } | undefined {
  try {
    const { host, port } = splitAddress(toASCIIAddress(address));
    return port ? { host, port: Number(port) } : undefined;
  } catch {
    // The form says what is wrong with it.
    return undefined;
  }
}
