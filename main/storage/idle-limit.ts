import { Agent as HttpAgent, type AgentOptions } from 'node:http';
import { Agent as HttpsAgent } from 'node:https';
import type { Socket } from 'node:net';

type Connect = (options: AgentOptions, connected?: () => void) => Socket;

/** Agents whose connections end with an error once nothing has moved on them for so many milliseconds. */
export function agentsWithIdleLimit(milliseconds: number) {
  const limited = <A extends HttpAgent>(agent: A): A => {
    const dialing = agent as unknown as { createConnection: Connect };
    const connect = dialing.createConnection.bind(agent);
    dialing.createConnection = (...how) => {
      const socket = connect(...how);
      socket.setTimeout(milliseconds, () =>
        socket.destroy(new Error(`对方 ${milliseconds / 1000} 秒没有响应`)),
      );
      // A client would lift the limit as soon as an answer begins.
      socket.setTimeout = () => socket;
      return socket;
    };
    return agent;
  };
  return { httpAgent: limited(new HttpAgent()), httpsAgent: limited(new HttpsAgent()) };
}
