import { Agent as HttpAgent, type AgentOptions, type ClientRequest } from 'node:http';
import { Agent as HttpsAgent } from 'node:https';
import type { Socket } from 'node:net';
import { limitHandshake } from '../core/handshake';
import { failOnUpgrade } from '../core/upgrade';

/** For a request that a page waits for. */
export const PAGE_IDLE_LIMIT = 60_000;

type Connected = (error: Error | null, socket?: Socket) => void;

/** What Node calls on an agent, and its typings leave out. */
interface AgentHooks {
  /** Returns nothing while the connection has to wait, and hands it over later. */
  createConnection(options: AgentOptions, connected: Connected): Socket | undefined;
  addRequest(request: ClientRequest, options: AgentOptions): void;
}

/**
 * Agents whose connections end with an error once nothing has moved on them for so many milliseconds; `prepare` gets
 * each request before it is sent.
 */
export function agentsWithIdleLimit(
  milliseconds: number,
  options: AgentOptions = {},
  prepare?: (request: ClientRequest) => void,
) {
  const limited = <A extends HttpAgent>(agent: A): A => {
    const hooks = agent as unknown as AgentHooks;
    const addRequest = hooks.addRequest.bind(agent);
    hooks.addRequest = (request, options) => {
      prepare?.(request);
      addRequest(failOnUpgrade(request), options);
    };
    const connect = hooks.createConnection.bind(agent);
    const limit = (socket: Socket) => {
      const giveUp = () => socket.destroy(new Error(`对方 ${milliseconds / 1000} 秒没有响应`));
      socket.setTimeout(milliseconds, giveUp);
      limitHandshake(socket, milliseconds, giveUp);
      // A client would lift the limit as soon as an answer begins.
      socket.setTimeout = () => socket;
      return socket;
    };
    hooks.createConnection = (options, connected) => {
      const socket = connect(options, (error, late) => connected(error, late && limit(late)));
      return socket && limit(socket);
    };
    return agent;
  };
  return { httpAgent: limited(new HttpAgent(options)), httpsAgent: limited(new HttpsAgent(options)) };
}
