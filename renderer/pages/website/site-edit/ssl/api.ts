/*
 * Reads and changes a site's certificate through the client of the backend that the site was
 * opened from. One path holds the installed certificate, the other the binding to a certificate of
 * the L2 master, and both are built from the record's id. The writes also pass the messages for a
 * failure.
 */
import { sitePath } from '@/features/sites/api';
import type { OpenSite } from '@/features/sites/editor/openSite';

/** The certificate that is installed on a site. */
export interface SiteCertInfo {
  issuer?: string;
  not_before?: string;
  not_after?: string;
  domains?: string[];
  uploaded_at?: string;
  /** "l2" for one that the node keeps in step with the L2 master's. */
  source?: string;
}

/**
 * Only the id is certain; a binding may come without any result of a sync.
 */
export interface SiteL2CertBinding {
  l2_cert_id: number;
  not_after?: string;
  last_sync?: string;
  /** "success", "skip" or "error". */
  last_status?: string;
  last_error?: string;
}

const certPath = ({ record }: OpenSite) => `${sitePath(record.id)}/cert`;
const bindingPath = ({ record }: OpenSite) => `${sitePath(record.id)}/l2-cert`;

/**
 * The answer may be null, so callers must allow for a site without a certificate.
 */
export const readSiteCertificate = (site: OpenSite) =>
  site.backend.client.get<SiteCertInfo | null>(certPath(site), { timeout: 10_000 });

/**
 * The caller words the refusal here, whereas bindL2Certificate has a fixed text for it.
 */
export const installCertificate = (
  site: OpenSite,
  pair: { cert_pem: string; key_pem: string },
  refused: string,
) => site.backend.client.put(certPath(site), pair, { refused, failed: '操作失败', timeout: 15_000 });

export const readL2Binding = (site: OpenSite) =>
  site.backend.client.get<SiteL2CertBinding | null>(bindingPath(site), { timeout: 10_000 });

/**
 * Reading, binding and unbinding share one path and differ in the HTTP method.
 */
export const bindL2Certificate = (site: OpenSite, l2_cert_id: number) =>
  site.backend.client.post(
    bindingPath(site),
    { l2_cert_id },
    { refused: '绑定失败', failed: '操作失败', timeout: 20_000 },
  );

export const unbindL2Certificate = (site: OpenSite) =>
  site.backend.client.delete(bindingPath(site), { failed: '操作失败', timeout: 10_000 });
