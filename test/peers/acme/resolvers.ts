import type { Zone } from '../dns/zone';
import { cutInTheMiddle, inDueTime, keepFaults } from '../fleet/faults';
import { startHttps } from '../https';

/**
 * The three public DNS-over-HTTPS resolvers at one address, over the zone.
 * The paths of `faults` are theirs: /resolve, which two of them share, and /dns-query.
 */
export async function startResolvers(zone: Pick<Zone, 'txt'>) {
  const faults = keepFaults();
  /** The paths that were requested, oldest first. */
  const calls: string[] = [];

  const server = await startHttps(async ({ url = '', headers }, response) => {
    const { pathname, searchParams } = new URL(url, 'https://resolver');
    const name = searchParams.get('name') ?? '';
    const fault = faults.of(pathname);
    calls.push(url);
    await inDueTime(fault, async () => {
      if (pathname === '/dns-query' && headers.accept !== 'application/dns-json') response.statusCode = 400;
      if (fault.refuse !== undefined) response.statusCode = fault.status ?? 503;
      if (fault.cut) cutInTheMiddle(response);
      const Answer = zone.txt(name).map((value) => ({ name, type: 16, data: `"${value}"` }));
      response.end(JSON.stringify(Answer.length ? { Status: 0, Answer } : { Status: 3 }));
    });
  });

  const { origin } = server;
  return {
    ...server,
    faults,
    calls,
    settings: { dohGoogle: origin, dohCloudflare: origin, dohAliyun: origin },
  };
}
