export type ProbeType = 'tcp' | 'http' | 'dns' | 'tls_cert';

const TYPE_LABELS = new Map<string, string>([
  ['tcp', 'TCP'],
  ['http', 'HTTP'],
  ['dns', 'DNS'],
  ['tls_cert', 'TLS证书'],
]);

/** An unknown type is shown as it came. */
export const typeLabel = (type: string) => TYPE_LABELS.get(type) ?? type;

/** What the operator sets of a probe. */
export interface ProbeDefinition {
  name: string;
  type: ProbeType;
  target: string;
  /** By type: a status code, an IP address, or the fewest days that a certificate must have left. */
  expect: string;
  /** Seconds, as is the interval. */
  timeout: number;
  interval: number;
  enabled: boolean;
}

export interface ProbeTaskRecord extends ProbeDefinition {
  id: number | string;
  last_status?: 'success' | 'failed' | 'never';
  /** Milliseconds; of a certificate, the days that it has left. */
  last_latency?: number;
  last_message?: string;
  last_run_at?: string;
  /** Failed runs in a row. */
  fail_count?: number;
}
