import { purge } from './account';
import { startEdgeOne } from './service';

// Issuing its certificate imports a module, which the script's loader allows only while this file loads.
const edgeOne = await startEdgeOne();

/** EdgeOne with a few zones. */
export function trialEdgeOne() {
  const { add } = edgeOne.account;
  const site = add('example.com', ['www', 'img', 'api']);
  add('example.org', ['shop'], { Type: 'full', Area: 'mainland' });
  add('example.net', [], {
    Area: 'overseas',
    ActiveStatus: 'inactive',
    CnameStatus: 'pending',
    Resources: [],
  });
  purge(site, {
    ZoneId: site.zone.ZoneId!,
    Type: 'purge_url',
    Targets: ['https://www.example.com/index.html'],
  });
  return { ...edgeOne, address: edgeOne.origin };
}
