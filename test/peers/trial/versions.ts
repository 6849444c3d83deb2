import { COMPONENT_TYPES } from '@bridge/version';
import { version } from '../../../package.json';
import { startHttps } from '../https';

const components = Object.fromEntries(
  COMPONENT_TYPES.map((type) => [
    type,
    { version: type === 'desktop' ? version : '3.4.0', build_date: '2026-12-01T08:30:00Z' },
  ]),
);

const service = await startHttps((_request, response) => response.end(JSON.stringify({ components })));

/** A version service by which the console is up to date and every server has an update. */
export const trialVersions = { ...service, settings: { versionServiceOrigin: service.origin } };
