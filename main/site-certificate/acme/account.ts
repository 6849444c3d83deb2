import type { Client } from 'acme-client';
import { membersOf } from '../../core/checks';
import { messageOf } from '../../core/ipc';
import { logger } from '../../core/logger';
import { settings } from '../../core/settings';
import { parseUrl } from '../../core/urls';
import { findByContainer, upsert } from '../../service-credential/store';

interface Account {
  accountKey: string;
  accountUrl: string;
}

/** Where the desktop's one account lies among the service credentials. */
const PLACE = [0, 'acme_account', 'letsencrypt'] as const;

let registration: Promise<Account> | undefined;

function storedText(): string {
  try {
    return findByContainer(...PLACE)?.password ?? '';
  } catch (error) {
    logger.warning('ACME账号', `读取已存账号失败，将重新注册: ${messageOf(error)}`);
    return '';
  }
}

/** An account at another CA than that of the settings counts as none. */
function parseAccount(text: string): Account | undefined {
  try {
    const { accountKey, accountUrl } = membersOf(JSON.parse(text));
    const isHere = parseUrl(accountUrl)?.origin === new URL(settings.acmeDirectoryUrl).origin;
    return accountKey && isHere ? ({ accountKey, accountUrl } as Account) : undefined;
  } catch {
    return undefined;
  }
}

async function register(): Promise<Account> {
  const { createPrivateEcdsaKey, newClient } = await import('./library');
  const accountKey = (await createPrivateEcdsaKey('P-256')).toString();
  const client = newClient({ accountKey });
  await client.createAccount({ termsOfServiceAgreed: true });
  const account = { accountKey, accountUrl: client.getAccountUrl() };
  upsert(...PLACE, JSON.stringify(account));
  return account;
}

/** Requests that find no account share one registration: an order is worthless once its account is overwritten. */
async function getOrCreateAccount(): Promise<Account> {
  return (
    parseAccount(storedText()) ?? (registration ??= register().finally(() => (registration = undefined)))
  );
}

export async function createClient(): Promise<Client> {
  const [account, { newClient }] = await Promise.all([getOrCreateAccount(), import('./library')]);
  return newClient(account);
}
