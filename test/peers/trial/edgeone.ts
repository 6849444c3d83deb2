/*
 * Starts the EdgeOne service and fills its account with three zones that differ in type, area and
 * status, plus a URL purge for the first, whose `site` handle is kept for that purpose.
 */
import { purge } from '../edgeone/account';
import { startEdgeOne } from '../edgeone/service';

/** EdgeOne with a few zones. */
export async function trialEdgeOne() {
  const edgeOne = await startEdgeOne();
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
