import { request } from './declare';

/** "proxy" re-sends HTTP requests through the agent; "tunnel" carries the bytes of any TCP connection. */
export type RelaylineMode = 'proxy' | 'tunnel';

/** A running forward from a port of the desktop's loopback to one of a node's. */
export interface RelaylineMapping {
  localPort: number;
  nodeId: number;
  remotePort: number;
  mode: RelaylineMode;
}

export const relayline = {
  relaylineStart:
    request<(forward: Omit<RelaylineMapping, 'mode'> & { mode?: RelaylineMode }) => { success: true }>(
      'relayline:start',
    ),
  relaylineStop: request<(forward: { localPort: number }) => { success: true }>('relayline:stop'),
  relaylineList: request<() => { success: true; data: RelaylineMapping[] }>('relayline:list'),
};
