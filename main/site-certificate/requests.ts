import { certificate, nameToCertify, type AcmeName, type CertificateRecord } from '@bridge/certificate';
import { handle, logged } from '../core/ipc';
import { logger } from '../core/logger';
import { startTask } from '../task/manager';
import { checkApplication, checkName } from './acme/checks';
import { applyCertificate } from './acme/issuance';
import { createOrderForPreview } from './acme/order';
import { generateSelfSignedCert, validateSelfSignedParams } from './self-signed';
import { create, detail, remove, simpleList } from './store';

const TITLE = '证书管理';

async function upload(data: unknown): Promise<CertificateRecord> {
  const record = await create(data);
  logger.info(TITLE, `创建证书成功: id=${record.id}, name="${record.name}"`);
  return record;
}

function deleteCertificate(id: unknown) {
  const result = remove(id);
  logger.info(TITLE, `删除证书成功: id=${id}`);
  return result;
}

async function selfSign(params: unknown): Promise<CertificateRecord> {
  const { name, host, days } = validateSelfSignedParams(params);
  const record = await create({ name, ...(await generateSelfSignedCert({ host, days })) });
  logger.info(TITLE, `自签证书创建成功: id=${record.id}, name="${record.name}", host="${host}"`);
  return record;
}

const previewOrder = logged(TITLE, 'ACME 下单失败: ', async ({ domain, host }: AcmeName) => {
  const preview = await createOrderForPreview(domain, host);
  logger.info(TITLE, `ACME 下单成功: ${preview.challenges.map(({ identifier }) => identifier).join(', ')}`);
  return preview;
});

function startIssuance(data: unknown): { taskId: string } {
  const application = checkApplication(data);
  const { mode, domain, host, name } = application;
  const label = nameToCertify(application);
  logger.info(TITLE, `创建 ACME 申请任务: ${label} (${mode})`);
  const taskId = startTask({
    name: `申请证书 ${label}`,
    type: 'acme-apply',
    data: { mode, domain, host, name },
    logTitle: TITLE,
    logPrefix: 'ACME 申请任务异常: ',
    async job(_taskId, signal, onProgress, onLog) {
      const { pem, key } = await applyCertificate({ ...application, signal, onProgress, onLog });
      onLog('写入证书库');
      const { id } = await create({ name, pem, key });
      onLog(`证书已保存: id=${id}`);
    },
  });
  return { taskId };
}

export function registerCertificateIpc(): void {
  handle(certificate.certificateCreate, logged(TITLE, '创建证书失败: ', upload));
  handle(certificate.certificateDetail, logged(TITLE, '查询证书详情失败: ', detail));
  handle(certificate.certificateSimpleList, logged(TITLE, '查询证书精简列表失败: ', simpleList));
  handle(certificate.certificateDelete, logged(TITLE, '删除证书失败: ', deleteCertificate));
  handle(certificate.certificateSelfSigned, logged(TITLE, '自签证书创建失败: ', selfSign));
  handle(certificate.certificateAcmeOrder, (data) => previewOrder(checkName(data)));
  handle(certificate.certificateAcmeApply, startIssuance);
}
