import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { settingOverrides } from '../../../main/core/settings';

/** The environment that leads a console to stand-ins of outside services, beside what its user has set. */
export function trialEnvironment(folder: string, services: { settings: object; caCert: string }[]) {
  const env = {
    KIVORAN_SETTINGS: join(folder, 'trial-settings.json'),
    NODE_EXTRA_CA_CERTS: join(folder, 'trial-roots.pem'),
  };
  const ownFile = process.env.NODE_EXTRA_CA_CERTS ?? '';
  const ownRoots = existsSync(ownFile) ? readFileSync(ownFile, 'utf8') : '';
  const settings = Object.assign({}, settingOverrides, ...services.map((service) => service.settings));
  writeFileSync(env.KIVORAN_SETTINGS, JSON.stringify(settings));
  writeFileSync(env.NODE_EXTRA_CA_CERTS, [...services.map(({ caCert }) => caCert), ownRoots].join('\n'));
  return env;
}
