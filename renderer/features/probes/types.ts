import { tagOf, type TagTable } from '@/lib/tags';

export type ProbeType = 'tcp' | 'http' | 'dns' | 'tls_cert';

const PROBE_TYPES: TagTable = {
  tcp: { label: 'TCP', tag: 'info' },
  http: { label: 'HTTP', tag: 'info' },
  dns: { label: 'DNS', tag: 'info' },
  tls_cert: { label: 'TLS证书', tag: 'info' },
};

/** An unknown type is shown as it came. */
export const typeLabel = (type: string) => tagOf(PROBE_TYPES, type).label;
