import type { Page } from 'playwright-core';

const RECORDS = [
  { ip_type: 'ipv4', ip_address: '203.0.113.21', check_port: 443 },
  { ip_type: 'ipv6', ip_address: '2001:db8::21', check_port: 443 },
  { ip_type: 'ipv4', ip_address: '198.51.100.7', check_port: 8443 },
];

/** Sets the L2 master's DNS switch running with the first Rainyun credential; one of its three records is down. */
export function installDnsSwitch(page: Page): Promise<void> {
  return page.evaluate(async (records) => {
    const [credential] = await api.credentialSimpleList('rainyun-key');
    await api.credentialPushToL2(credential!.id);
    for (const body of records) await api.l2Http({ method: 'POST', path: '/dnsswitch/records', body });
    const body = { enabled: true, credential_id: credential!.id, domain_id: 1, host: 'relay' };
    await api.l2Http({ method: 'PUT', path: '/dnsswitch/config', body });
  }, RECORDS);
}
