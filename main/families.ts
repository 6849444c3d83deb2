import { registerL2Ipc } from './l2/requests';
import { registerLaterIpc } from './later';
import { registerTransportIpc } from './transport/requests';

/** Every family of requests, in the order in which they are registered. */
export const families = [registerTransportIpc, registerL2Ipc, registerLaterIpc];

export const registerFamilies = () => families.forEach((register) => register());
