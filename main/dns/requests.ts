/*
 * Registers the request handlers of every provider in the table.
 */
import { DNS_PROVIDERS } from './providers';

export const registerDnsIpc = () => Object.values(DNS_PROVIDERS).forEach((provider) => provider.register());
