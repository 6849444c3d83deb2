/*
 * Keeps, for each site of a node, the details of its certificate and its binding to one from the
 * L2 master. An upload and a binding both go through the same install step, which checks the pair,
 * records where it came from and marks the sites as changed. Both maps live in the call, so each
 * peer has its own, and both are keyed by the id of a site that must exist.
 */
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { contentOf, servedToNodes } from './l2-certificates';
import { good, Refusal, type Call, type Peer } from './routes';

/**
 * Text that cannot be parsed counts as a mismatch, so the caller has one case to refuse.
 */
function isPair(certificate: string, key: string): boolean {
  try {
    return new X509Certificate(certificate).checkPrivateKey(createPrivateKey(key));
  } catch {
    return false;
  }
}

/** The certificates installed on a node's sites, and the sites' bindings to certificates of the L2 master. */
export function siteCertificates({ answer, sites }: Peer, isLinked: () => boolean): void {
  const installed = new Map<number, object>();
  const bindings = new Map<number, object>();
  const siteOf = ({ params }: Call) => sites.known(params.id).id;

  function install(siteId: number, pair: { cert_pem: string; key_pem: string }, source: string): void {
    const { issuer, not_before, not_after, domains } = contentOf(pair.cert_pem, pair.key_pem);
    // Comes before the map is touched, so a refused pair leaves the earlier certificate in place.
    if (!isPair(pair.cert_pem, pair.key_pem)) throw new Refusal('私钥与证书不匹配', 400);
    const uploaded_at = new Date().toISOString();
    installed.set(siteId, {
      issuer,
      not_before,
      not_after,
      domains: JSON.parse(domains),
      uploaded_at,
      source,
    });
    sites.changed();
  }

  answer('GET /caddy/sites/:id/cert', (call) => good(installed.get(siteOf(call))));
  answer('PUT /caddy/sites/:id/cert', (call) => {
    install(siteOf(call), call.body, 'upload');
    return good();
  });

  answer('GET /caddy/sites/:id/l2-cert', (call) => good(bindings.get(siteOf(call))));
  answer('POST /caddy/sites/:id/l2-cert', (call) => {
    if (!isLinked()) throw new Refusal('节点未连接 L2 主控', 400);
    const certificate = servedToNodes.certificates.get(call.body.l2_cert_id);
    if (!certificate) throw new Refusal('L2 证书不存在', 404);
    // Installing first means that a pair it refuses leaves no binding behind.
    install(siteOf(call), certificate, 'l2');
    bindings.set(siteOf(call), {
      l2_cert_id: certificate.id,
      not_after: certificate.not_after,
      last_sync: new Date().toISOString(),
      last_status: 'success',
      last_error: '',
    });
    return good();
  });
  answer('DELETE /caddy/sites/:id/l2-cert', (call) => {
    if (!bindings.delete(siteOf(call))) throw new Refusal('站点未绑定 L2 证书', 404);
    // Unbinding keeps the certificate on the site; from here on it counts as uploaded.
    installed.set(siteOf(call), { ...installed.get(siteOf(call)), source: 'upload' });
    return good();
  });
}
