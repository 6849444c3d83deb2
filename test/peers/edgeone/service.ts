import { text } from 'node:stream/consumers';
import { Refused } from '../dns/zone';
import { cutInTheMiddle, inDueTime, keepFaults, type Fault } from '../fleet/faults';
import { startHttps } from '../https';
import { isSigned, tencentRefusal, tencentSuccess } from '../tencent';
import { createAccount } from './account';
import { actionsOf, type ActionName } from './actions';

export type EdgeOne = Awaited<ReturnType<typeof startEdgeOne>>;

/**
 * EdgeOne's API at an https address on loopback, for `TENCENT_CREDENTIAL`. The console reaches it with `settings`, and
 * with NODE_EXTRA_CA_CERTS set to `caFile`.
 * The paths of `faults` are the actions, such as /CreatePurgeTask; `missing` is a gateway's error page.
 */
export async function startEdgeOne() {
  const account = createAccount();
  const actions = actionsOf(account);
  const calls: { action: ActionName; parameters: Record<string, unknown> }[] = [];
  const faults = keepFaults();
  const givenReplies = new Map<ActionName, object>();

  function replyTo(action: ActionName, parameters: unknown, { missing, refuse }: Fault) {
    if (missing) return { status: 502, body: { error: 'Bad Gateway' } };
    if (refuse) return tencentRefusal(refuse);
    const given = givenReplies.get(action);
    givenReplies.delete(action);
    try {
      return { status: 200, body: tencentSuccess(given ?? actions[action](parameters as never)) };
    } catch (error) {
      if (error instanceof Refused) return tencentRefusal(error.message);
      throw error;
    }
  }

  const server = await startHttps(async (request, response) => {
    const sent = await text(request);
    const action = request.headers['x-tc-action'] as ActionName;
    const parameters = JSON.parse(sent);
    calls.push({ action, parameters });
    const isAuthentic = isSigned(request, sent) && request.headers['x-tc-version'] === '2022-09-01';
    const fault = isAuthentic ? faults.of(`/${action}`) : { refuse: '密钥无效' };
    await inDueTime(fault, async () => {
      if (fault.cut) cutInTheMiddle(response);
      const { status, body } = replyTo(action, parameters, fault);
      response.statusCode = status;
      response.setHeader('content-type', 'application/json').end(JSON.stringify(body));
    });
  });

  return {
    ...server,
    settings: { edgeoneApi: server.origin },
    account,
    calls,
    faults,
    /** The next request of this action gets this reply, whatever the account holds. */
    replyOnce: (action: ActionName, reply: object) => void givenReplies.set(action, reply),
  };
}
