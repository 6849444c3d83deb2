import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { settingOverrides } from '../../../main/core/settings';
import { inDays, NAT_SERVER } from '../rainyun-servers';
import { startDnsProviders } from './providers';

// Issuing their certificate imports a module, which the script's loader allows only while this file loads.
const providers = await startDnsProviders();

/** The providers with a few records and servers, and the environment that leads a console to them beside what its user has set. */
export function trialDns(folder: string) {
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
  add({ ...NAT_SERVER, Tag: '游戏服', ExpDate: inDays(3), AutoRenew: false });
  add({ Status: 'stopped', UsageData: null });

  const env = {
    KIVORAN_SETTINGS: join(folder, 'trial-settings.json'),
    NODE_EXTRA_CA_CERTS: join(folder, 'trial-roots.pem'),
  };
  const ownFile = process.env.NODE_EXTRA_CA_CERTS ?? '';
  const ownRoots = existsSync(ownFile) ? readFileSync(ownFile, 'utf8') : '';
  writeFileSync(env.KIVORAN_SETTINGS, JSON.stringify({ ...settingOverrides, ...providers.settings }));
  writeFileSync(env.NODE_EXTRA_CA_CERTS, `${providers.caCert}\n${ownRoots}`);
  return { ...providers, address: providers.origin, env };
}
