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

/** The types that the L2 master can use, and what it calls them. */
export const L2_PROVIDERS: Record<string, string | undefined> = {
  'aliyun-key': 'aliyun',
  'tencent-key': 'tencent',
  'rainyun-key': 'rainyun',
};

export interface CredentialInput {
  name: string;
  type: string;
  /** An object, or its JSON text. */
  config?: CredentialConfig | string;
  enabled?: boolean | 0 | 1;
}

export const credential = {
  'credential:create': request<(credential: CredentialInput) => CredentialSummary>(),
  'credential:list': request<() => CredentialSummary[]>(),
  /** The enabled ones of a type, to choose from. */
  'credential:simpleList': request<(type: string) => CredentialOption[]>(),
  'credential:update': request<(change: { id: number } & Partial<CredentialInput>) => CredentialSummary>(),
  'credential:delete': request<(id: number) => { success: true }>(),
  /** For the types of `L2_PROVIDERS`. */
  'credential:pushToL2': request<(id: number) => { success: true }>(),
};
