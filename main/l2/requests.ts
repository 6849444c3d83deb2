import { l2, type L2Config, type L2Status } from '@bridge/l2';
import type { HttpForwardOptions } from '@bridge/transport';
import { signServerCert } from '../certificate/authority';
import { membersOf } from '../core/checks';
import { handle, handleFrom, logged } from '../core/ipc';
import { sharedDataChanged } from '../core/sync-changes';
import { notOnReplica } from '../core/sync-mode';
import { toTransportResult } from '../transport/forward';
import { showOpenDialog } from '../window/file-dialogs';
import { batchDeployConfig } from './batch-deployment';
import { l2Request } from './channel';
import { uploadContent } from './content-upload';
import { linkOneNode } from './link';
import { clearL2Config, getL2Config, setL2Config } from './settings';

const configured = (config: L2Config) => ({ configured: true as const, ...config });

function statusWithSettings(): L2Status {
  const config = getL2Config();
  return config ? configured(config) : { configured: false };
}

async function save(value: unknown) {
  const config = await setL2Config(value);
  sharedDataChanged('L2 配置保存');
  return configured(config);
}

async function clear() {
  await clearL2Config();
  sharedDataChanged('L2 配置清除');
  return { success: true as const };
}

function issueServerCertificate() {
  const config = getL2Config();
  if (!config) throw new Error('未配置 L2 主控，请先保存地址信息');
  return signServerCert(config.host);
}

export function registerL2Ipc(): void {
  handle(l2.l2Status, () => ({ configured: getL2Config() !== null }));
  handle(l2.l2GetConfig, statusWithSettings);
  handle(l2.l2SaveConfig, notOnReplica(save));
  handle(l2.l2Clear, notOnReplica(clear));
  handle(
    l2.l2Http,
    logged('L2通道', 'HTTP请求失败: ', async (options: unknown) =>
      toTransportResult(await l2Request(membersOf(options) as HttpForwardOptions)),
    ),
  );
  handle(l2.l2GetCert, notOnReplica(logged('L2证书', '签发失败: ', issueServerCertificate)));
  handleFrom(l2.l2SelectZip, (page) =>
    showOpenDialog(page, {
      title: '选择 ZIP 文件',
      properties: ['openFile'],
      filters: [{ name: 'ZIP 压缩包', extensions: ['zip'] }],
    }),
  );
  handle(l2.l2UploadContent, uploadContent);
  handle(l2.l2LinkNode, linkOneNode);
  handle(l2.l2BatchDeployConfig, notOnReplica(batchDeployConfig));
}
