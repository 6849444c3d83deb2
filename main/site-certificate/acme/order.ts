import type { Authorization, Client, Order } from 'acme-client';
import { nameToCertify, type AcmeName, type ChallengePreview } from '@bridge/certificate';
import { createClient } from './account';
import { PendingError, UnavailableError, VerdictError } from './patience';

/** The DNS-01 challenge of an authorization, with the value that answers it. */
export interface DnsChallenge {
  identifier: string;
  challenge: Authorization['challenges'][number];
  txtValue: string;
}

/** By account and name. A second order may come with another challenge than the one that the operator has published. */
const manualOrders = new Map<string, Order>();

const buildIdentifiers = (name: AcmeName) => [{ type: 'dns', value: nameToCertify(name) }];

/** Relative to the zone. The CA checks a wildcard at the name without its star. */
export function buildTxtHost(host: string): string {
  const below = host.replace(/^\*(\.|$)/, '');
  return !below || below === '@' ? '_acme-challenge' : `_acme-challenge.${below}`;
}

export const placeOrder = (client: Client, name: AcmeName) =>
  client.createOrder({ identifiers: buildIdentifiers(name) });

async function isOpen(client: Client, order: Order): Promise<boolean> {
  try {
    const { status } = await client.getOrder(order);
    return status === 'pending' || status === 'ready';
  } catch (error) {
    if (error instanceof UnavailableError) throw error;
    // The CA forgets an order some time after it has expired.
    return false;
  }
}

/** The order of an earlier preview while it is still open, and a new one otherwise. */
export async function continueOrder(client: Client, name: AcmeName): Promise<Order> {
  const key = `${client.getAccountUrl()} ${nameToCertify(name).toLowerCase()}`;
  const earlier = manualOrders.get(key);
  if (earlier && (await isOpen(client, earlier))) return earlier;
  const order = await placeOrder(client, name);
  // A request that overlapped this one may already have shown its order.
  if (manualOrders.get(key) === earlier) manualOrders.set(key, order);
  return manualOrders.get(key)!;
}

export const dnsChallengesOf = (client: Client, authorizations: Authorization[]): Promise<DnsChallenge[]> =>
  Promise.all(
    authorizations.map(async ({ identifier: { value: identifier }, challenges }) => {
      const challenge = challenges.find(({ type }) => type === 'dns-01');
      if (!challenge) throw new Error(`域名 ${identifier} 不支持 dns-01 验证`);
      return { identifier, challenge, txtValue: await client.getChallengeKeyAuthorization(challenge) };
    }),
  );

export const refusalOf = (error?: { detail?: string }) => error?.detail ?? '证书颁发机构拒绝了申请';

/** The authorizations, when the CA has validated each. The order may need a moment longer until it is ready. */
export async function getValidAuthorizations(client: Client, order: Order): Promise<Authorization[]> {
  const authorizations = await client.getAuthorizations(order);
  for (const { status, challenges } of authorizations) {
    if (status === 'pending') throw new PendingError();
    if (status !== 'valid') throw new VerdictError(refusalOf(challenges.find(({ error }) => error)?.error));
  }
  if ((await client.getOrder(order)).status === 'pending') throw new PendingError();
  return authorizations;
}

export async function createOrderForPreview(
  domain: string,
  host: string,
): Promise<{ challenges: ChallengePreview[] }> {
  const client = await createClient();
  const order = await continueOrder(client, { domain, host });
  const challenges = await dnsChallengesOf(client, await client.getAuthorizations(order));
  const txtHost = buildTxtHost(host);
  return { challenges: challenges.map(({ identifier, txtValue }) => ({ identifier, txtHost, txtValue })) };
}
