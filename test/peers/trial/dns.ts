/*
 * Fills the DNS providers' shared zone and the Rainyun account with varied examples: a paused
 * record, a server behind forwarded ports that expires soon, and a stopped one without usage data.
 */
import { startDnsProviders } from '../dns/providers';
import { inDays, NAT_SERVER } from '../rainyun-servers';

/** The providers with a few records and servers. */
export async function trialDns() {
  const providers = await startDnsProviders();
  providers.zone.add({ host: '@', type: 'A', value: '203.0.113.10' });
  providers.zone.add({ host: 'www', type: 'CNAME', value: 'example.com', remark: '官网' });
  providers.zone.add({ host: 'old', type: 'A', value: '203.0.113.11', paused: true });
  const { add } = providers.rainyunServers;
  add({
    Tag: '官网',
    EIPList: [
      { Type: 'IPv4', IP: '203.0.113.1' },
      { Type: 'IPv6', IP: '2001:db8::1' },
    ],
  });
  // The later fields override those of `NAT_SERVER`, here its tag and the default expiry and
  // renewal.
  add({ ...NAT_SERVER, Tag: '游戏服', ExpDate: inDays(3), AutoRenew: false });
  add({ Status: 'stopped', UsageData: null });
  return { ...providers, address: providers.origin };
}
