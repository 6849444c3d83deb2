export const SEARCH_PLACEHOLDER = '搜索证书名称、域名...';

/** What the certificates of the desktop and of the L2 master have in common. */
export interface ListedCertificate {
  id: number;
  name: string;
  /** The JSON text of a list of names. */
  domains?: string;
  issuer?: string;
}

/** For `usePagedList`. The domains are searched as the text that they are. */
export const searchFields = ({ name, domains, issuer }: ListedCertificate) => [name, domains, issuer];
