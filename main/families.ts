import { registerAiIpc, registerWebSearchIpc } from './ai/requests';
import { registerBackgroundIpc } from './background';
import { registerCredentialIpc } from './credential/requests';
import { registerDownloadIpc } from './download/requests';
import { registerL2Ipc } from './l2/requests';
import { registerLaterIpc } from './later';
import { registerLoggerIpc } from './log-requests';
import { registerMattersIpc } from './matters';
import { registerNodeIpc } from './node/requests';
import { registerSafeIpc } from './safe/requests';
import { registerServiceCredentialIpc } from './service-credential/requests';
import { registerSyncIpc } from './sync/requests';
import { registerTaskIpc } from './task/requests';
import { registerTransportIpc } from './transport/requests';
import { registerVersionIpc } from './version';

/** Every family of requests, in the order in which they are registered. */
export const families = [
  registerNodeIpc,
  registerLoggerIpc,
  registerTaskIpc,
  registerMattersIpc,
  registerTransportIpc,
  registerL2Ipc,
  registerDownloadIpc,
  registerCredentialIpc,
  registerServiceCredentialIpc,
  registerAiIpc,
  registerWebSearchIpc,
  registerSafeIpc,
  registerVersionIpc,
  registerBackgroundIpc,
  registerSyncIpc,
  registerLaterIpc,
];

export const registerFamilies = () => families.forEach((register) => register());
