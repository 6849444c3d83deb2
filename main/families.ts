import { registerCredentialIpc } from './credential/requests';
import { registerDownloadIpc } from './download/requests';
import { registerL2Ipc } from './l2/requests';
import { registerLaterIpc } from './later';
import { registerNodeIpc } from './node/requests';
import { registerSafeIpc } from './safe/requests';
import { registerServiceCredentialIpc } from './service-credential/requests';
import { registerTaskIpc } from './task/requests';
import { registerTransportIpc } from './transport/requests';

/** Every family of requests, in the order in which they are registered. */
export const families = [
  registerNodeIpc,
  registerTaskIpc,
  registerTransportIpc,
  registerL2Ipc,
  registerDownloadIpc,
  registerCredentialIpc,
  registerServiceCredentialIpc,
  registerSafeIpc,
  registerLaterIpc,
];

export const registerFamilies = () => families.forEach((register) => register());
