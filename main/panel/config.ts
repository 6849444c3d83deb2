import { membersOf, textField } from '../core/checks';
import { parseUrl } from '../core/urls';

export interface PanelConfig {
  https: boolean;
  /** No authority vouches for the certificate: the panel is known by the first one that it showed. */
  selfSigned: boolean;
  host: string;
  port: number;
  /** The secret path of the login page; may be empty. */
  entrance: string;
  username: string;
  password: string;
  /** Base32; empty when MFA is off. */
  mfaSecret: string;
}

export const originOf = ({ https, host, port }: PanelConfig) =>
  `${https ? 'https' : 'http'}://${host}:${port}`;

export const panelUrl = (config: PanelConfig) =>
  config.entrance ? `${originOf(config)}/${config.entrance}` : originOf(config);

export function checkPanelConfig(value: unknown): PanelConfig {
  const given = membersOf(value);
  const config = {
    https: Boolean(given.https),
    selfSigned: Boolean(given.https && given.selfSigned),
    host: textField(given.host),
    port: Number(given.port),
    entrance: textField(given.entrance),
    username: textField(given.username),
    // Blanks may belong to it.
    password: typeof given.password === 'string' ? given.password : '',
    mfaSecret: textField(given.mfaSecret),
  };
  if (!parseUrl(originOf(config))) throw new Error('面板地址或端口无效');
  return config;
}
