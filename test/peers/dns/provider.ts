import type { IncomingMessage } from 'node:http';
import type { Zone } from './zone';

export type Operation = 'domains' | 'list' | 'create' | 'modify' | 'delete';

/** One provider's way of speaking. */
export interface Provider<Parameters> {
  /** The configuration of the one credential that it accepts. */
  credential: { type: string; config: Record<string, string> };
  read(
    request: IncomingMessage,
    body: string,
  ): { operation: Operation; parameters: Parameters; authentic: boolean };
  /** Each returns the body of its reply, or throws `Refused`. */
  operations: Record<Operation, (zone: Zone, parameters: Parameters) => object>;
  success(result: object): object;
  refusal(message: string): { status: number; body: object };
}

export const pageOf = <Entry>(entries: Entry[], page: unknown, size: unknown) =>
  entries.slice((Number(page) - 1) * Number(size), Number(page) * Number(size));

/** Translates between a line's name and a provider's code for it; what the table lacks stays as it is. */
export const lineCodes = (codes: Record<string, string>) => ({
  codeOf: (name: string) => codes[name] ?? name,
  nameOf: (code: string) => Object.keys(codes).find((name) => codes[name] === code) ?? code,
});
