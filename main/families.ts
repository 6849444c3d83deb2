import { registerAiIpc, registerWebSearchIpc } from './ai/requests';
import { registerBackgroundIpc } from './background/requests';
import { registerBackupIpc } from './backup/requests';
import { registerBrowserIpc } from './browser/requests';
import { registerCredentialIpc } from './credential/requests';
import { registerDnsIpc } from './dns/requests';
import { registerDownloadIpc } from './download/requests';
import { registerEdgeoneIpc } from './edgeone/requests';
import { registerPagesIpc } from './edgeone-pages/requests';
import { registerL2Ipc } from './l2/requests';
import { registerLoggerIpc } from './log/requests';
import { registerMattersIpc } from './matters/requests';
import { registerNodeIpc } from './node/requests';
import { registerPanelIpc } from './panel/requests';
import { registerRainyunServersIpc } from './rainyun-servers/requests';
import { registerRelaylineIpc } from './relayline/requests';
import { registerS3Ipc } from './s3/requests';
import { registerSafeIpc } from './safe/requests';
import { registerServiceCredentialIpc } from './service-credential/requests';
import { registerSftpIpc } from './sftp/requests';
import { registerCertificateIpc } from './site-certificate/requests';
import { registerSpiceIpc } from './spice/requests';
import { registerSshIpc } from './ssh/requests';
import { registerSshTerminalIpc } from './ssh/terminal-requests';
import { registerSyncIpc } from './sync/requests';
import { registerTaskIpc } from './task/requests';
import { registerTransportIpc } from './transport/requests';
import { registerVersionIpc } from './version/requests';
import { registerWebdavIpc } from './webdav/requests';

/** Every family of requests, in the order in which they are registered. */
const families = [
  registerBrowserIpc,
  registerNodeIpc,
  registerLoggerIpc,
  registerTaskIpc,
  registerSshIpc,
  registerTransportIpc,
  registerMattersIpc,
  registerDownloadIpc,
  registerCredentialIpc,
  registerS3Ipc,
  registerSftpIpc,
  registerWebdavIpc,
  registerSshTerminalIpc,
  registerDnsIpc,
  registerRainyunServersIpc,
  registerEdgeoneIpc,
  registerPagesIpc,
  registerCertificateIpc,
  registerSafeIpc,
  registerServiceCredentialIpc,
  registerAiIpc,
  registerWebSearchIpc,
  registerRelaylineIpc,
  registerBackupIpc,
  registerL2Ipc,
  registerVersionIpc,
  registerPanelIpc,
  registerBackgroundIpc,
  registerSpiceIpc,
  registerSyncIpc,
];

export const registerFamilies = () => families.forEach((register) => register());
