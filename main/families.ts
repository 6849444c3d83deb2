import { registerDownloadIpc } from './download/requests';
import { registerL2Ipc } from './l2/requests';
import { registerLaterIpc } from './later';
import { registerTaskIpc } from './task/requests';
import { registerTransportIpc } from './transport/requests';

/** Every family of requests, in the order in which they are registered. */
export const families = [
  registerTaskIpc,
  registerTransportIpc,
  registerL2Ipc,
  registerDownloadIpc,
  registerLaterIpc,
];

export const registerFamilies = () => families.forEach((register) => register());
