import { registerLaterIpc } from './later';

/** Every family of requests, in the order in which they are registered. */
export const families = [registerLaterIpc];

export const registerFamilies = () => families.forEach((register) => register());
