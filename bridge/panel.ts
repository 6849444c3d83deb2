import { request } from './declare';

export interface PanelType {
  /** The type of its credentials. */
  value: string;
  label: string;
}

export interface PanelTestReply {
  success: true;
  /** The configuration has an MFA secret, whether or not the panel asked for a code. */
  mfaUsed: boolean;
  origin: string;
}

export interface PanelOpenReply {
  loginOk: boolean;
  /** Why the login failed; empty after a successful one. */
  message: string;
  url: string;
}

export const panel = {
  /** Logs in with a configuration that need not be stored, and opens nothing. */
  panelTest: request<(credential: { type: string; config: object }) => PanelTestReply>('panel:test'),
  /** Opens the panel in the built-in browser, also when the login fails. */
  panelOpen: request<(credentialId: number) => PanelOpenReply>('panel:open'),
  panelTypes: request<() => PanelType[]>('panel:types'),
};
