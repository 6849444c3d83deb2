import { l2, type AgentReply, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';

/** A certificate that the L2 master holds. */
export interface L2CertRecord {
  id: number;
  name: string;
  /** The JSON text of a list of names. */
  domains?: string;
  not_after?: string;
  issuer?: string;
  /** "valid", or anything else for a certificate in error. */
  status: string;
  /** The DNS credential that renews it; 0 for an uploaded one. */
  credential_id: number;
  auto_renew: boolean;
}

interface L2CertDetail extends L2CertRecord {
  not_before?: string;
  error_msg?: string;
  cert_pem?: string;
  key_pem?: string;
}

/** With a name it is a new certificate; with an id it replaces that one. */
type L2CertUpload = ({ name: string } | { id: number }) & { cert_pem: string; key_pem: string };

const DAY = 86_400_000;

export const isManualCert = ({ credential_id }: L2CertRecord) => credential_id === 0;

export const isExpiringSoon = (notAfter: string | undefined) =>
  Boolean(notAfter) && (Date.parse(notAfter!) - Date.now()) / DAY < 30;

/** A day that has begun counts as a whole one; 0 without an end. */
export const daysLeft = (notAfter: string | undefined) =>
  Math.ceil((Date.parse(notAfter ?? '') - Date.now()) / DAY) || 0;

export const listL2Certificates = async (
  options: RequestOptions = { refused: '获取列表失败', failed: '获取证书列表失败' },
) => (await l2().get<L2CertRecord[] | null>('/cert/list', options)) ?? [];

export const getL2Certificate = (id: number) =>
  l2().get<L2CertDetail>(path`/cert/${id}`, { refused: '获取详情失败', failed: '获取证书详情失败' });

export const setAutoRenew = (id: number, enabled: boolean) =>
  l2().put(path`/cert/${id}/auto-renew`, { enabled }, '操作失败');

export const deleteL2Certificate = (id: number) => l2().delete(path`/cert/${id}`, '删除失败');

export const uploadL2Certificate = (upload: L2CertUpload, failed = '操作失败') =>
  l2().post('/cert/upload', upload, failed);

/** Returns the id of the L2 master's task. The credential must have been pushed before. */
export async function applyForL2Certificate(name: string, domain: string, credentialId: number) {
  const reply = await l2().reply<AgentReply & { task_id?: string }>('POST', '/cert/apply', {
    refused: 'L2 申请失败',
    failed: '申请失败',
    body: { name, domains: [domain], credential_id: credentialId },
  });
  return reply.task_id;
}
