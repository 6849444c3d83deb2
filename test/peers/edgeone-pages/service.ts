/*
 * Puts two API sites and a bucket behind one request handler. The path decides: `/china/v1` and
 * `/global/v1` are API calls, whatever else arrives goes to the bucket. A call is recorded in
 * `calls` before its fault is looked up, so refused and cut calls are found there too. Account,
 * bucket, faults and given replies last as long as the server, and `reset` empties them for the
 * next use.
 */
import type { IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { Refused } from '../dns/zone';
import { cutInTheMiddle, inDueTime, keepFaults, type Fault } from '../fleet/faults';
import { startHttps } from '../https';
import { createAccount, type Fields } from './account';
import { createBucket, type Reply } from './bucket';

/** For `api.credentialCreate`: the one that the API accepts. */
export const PAGES_CREDENTIAL = {
  name: '静态站点',
  type: 'edgeone-pages-token',
  config: { region: 'china', apiToken: 'pages-api-token' },
};

export type PagesCall = { site: string; Action: string } & Partial<Fields>;
export type PagesService = Awaited<ReturnType<typeof startPages>>;

const json = (body: object): Reply => ({
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(body),
});
const responseOf = (Response: object) => json({ Code: 0, Data: { Response } });
/**
 * A refused action still carries the outer `Code` 0, with its error where the result would be. A
 * wrong token is told by the outer `Code` instead.
 */
const refusal = (Message: string) => responseOf({ Error: { Code: 'FailedOperation', Message } });

/**
 * The EdgeOne Pages API of both sites and its bucket, at one https address on loopback. The paths of `faults` are
 * /api/<action> and /bucket/<key>; `missing` is a gateway's error page.
 */
export async function startPages() {
  const account = createAccount();
  const bucket = createBucket();
  const faults = keepFaults();
  const calls: PagesCall[] = [];
  /** Bodies that take the place of an action's reply. */
  const replies = new Map<string, string>();
  let unanswered = 0;

  // The order matters: an unknown action gets the 502 even with a wrong token, and a body from
  // `replies` wins over a `refuse` fault.
  function replyTo({ headers }: IncomingMessage, call: PagesCall, fault: Fault): Reply {
    const action = account.actions[call.Action];
    if (fault.missing || !action) return { status: 502, body: 'Bad Gateway' };
    if (headers.authorization !== `Bearer ${PAGES_CREDENTIAL.config.apiToken}`)
      return json({ Code: 109, Message: 'API Token 无效' });
    // Not used up by the call: the same body answers this action until it is taken out of
    // `replies` or `reset` runs.
    if (replies.has(call.Action)) return { body: replies.get(call.Action) };
    if (fault.refuse) return refusal(fault.refuse);
    try {
      return responseOf(action(call as Fields));
    } catch (error) {
      // Only a `Refused` is an answer of the API; other errors are passed on, so that a mistake in
      // an action does not look like a refusal.
      if (error instanceof Refused) return refusal(error.message);
      throw error;
    }
  }

  const server = await startHttps(async (request, response) => {
    unanswered++;
    // `close` also comes when the client hangs up, so an abandoned request does not stay in the
    // count.
    response.once('close', () => unanswered--);
    // `request.url` holds just path and query, and `URL` needs a base to parse them; its host is
    // not used.
    const url = new URL(request.url!, 'https://pages.example');
    // Reading fails if the client breaks off while sending, and then nobody is left to answer. An
    // empty body is still a Buffer and goes on.
    const body = await buffer(request).catch(() => undefined);
    if (!body) return;
    const [, site] = /^\/(china|global)\/v1$/.exec(url.pathname) ?? [];
    const call: PagesCall | undefined = site && { site, ...JSON.parse(body.toString()) };
    if (call) calls.push(call);
    const fault = faults.of(call ? `/api/${call.Action}` : `/bucket/${bucket.keyOf(url)}`);
    await inDueTime(fault, async () => {
      const reply = call ? replyTo(request, call, fault) : bucket.reply(request, url, body, fault);
      // The reply has been made by now, so a cut call has still changed the account or the bucket.
      if (fault.cut) cutInTheMiddle(response);
      response.statusCode = reply.status ?? 200;
      for (const [name, value] of Object.entries(reply.headers ?? {})) response.setHeader(name, value);
      response.end(reply.body);
    });
  });

  const { origin } = server;
  return {
    ...server,
    settings: {
      pagesApiChina: `${origin}/china/v1`,
      pagesApiGlobal: `${origin}/global/v1`,
      cosBucketUrl: `${origin}/{Bucket}/{Region}`,
    },
    account,
    objects: bucket.objects,
    calls,
    replies,
    faults,
    /** How many requests still wait for their reply. */
    unanswered: () => unanswered,
    /** Back to an account without projects. */
    reset(): void {
      // Emptied in place, because the returned object hands out these same arrays and maps.
      account.projects.length = 0;
      calls.length = 0;
      for (const kept of [bucket.objects, replies, faults]) kept.clear();
    },
  };
}
