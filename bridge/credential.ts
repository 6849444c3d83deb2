import { request } from './declare';

/** The settings of a credential; which there are depends on its type. */
export type CredentialConfig = Record<string, unknown>;

/** A credential without its secrets: these never come back to a page. */
export interface CredentialSummary {
  id: number;
  name: string;
  type: string;
  enabled: 0 | 1;
  /** ISO-8601, UTC. */
  createdAt: string;
  updatedAt: string;
}

export type CredentialOption = Pick<CredentialSummary, 'id' | 'name'>;

export interface CredentialInput {
  name: string;
  type: string;
  /** An object, or its JSON text. */
  config?: CredentialConfig | string;
  enabled?: boolean | 0 | 1;
}

export const credential = {
  credentialCreate: request<(credential: CredentialInput) => CredentialSummary>('credential:create'),
  credentialList: request<() => CredentialSummary[]>('credential:list'),
  /** The enabled ones of a type, to choose from. */
  credentialSimpleList: request<(type: string) => CredentialOption[]>('credential:simpleList'),
  credentialUpdate:
    request<(change: { id: number } & Partial<CredentialInput>) => CredentialSummary>('credential:update'),
  credentialDelete: request<(id: number) => { success: true }>('credential:delete'),
  /** For the accounts at a DNS provider (`DNS_ACCOUNTS`). */
  credentialPushToL2: request<(id: number) => { success: true }>('credential:pushToL2'),
};
