import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

/** What the endpoint was asked. */
export interface ChatCall {
  path: string;
  authorization: string;
  body: { model: string; messages: { role: string; content: unknown }[]; [field: string]: unknown };
  /** Settles when the connection of the reply closes: true for one that had not ended. */
  stopped: Promise<boolean>;
}

/** Writes one reply. Those below are what endpoints are seen to do. */
export type ChatReply = (response: ServerResponse) => unknown;

export const chunk = (delta: object, rest: object = {}) =>
  `data: ${JSON.stringify({ choices: [{ index: 0, delta }], ...rest })}\n\n`;

export const startStream = (response: ServerResponse) =>
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' }).flushHeaders();

/** Streams a chunk for each delta. */
export const streams =
  (...deltas: object[]): ChatReply =>
  (response) => {
    startStream(response);
    for (const delta of deltas) response.write(chunk(delta));
    response.end('data: [DONE]\n\n');
  };

/** The same, and names the reason why the answer ends. */
export const finishes =
  (finish_reason: string, ...deltas: object[]): ChatReply =>
  (response) => {
    startStream(response);
    for (const delta of deltas) response.write(chunk(delta));
    response.end(`data: ${JSON.stringify({ choices: [{ index: 0, delta: {}, finish_reason }] })}\n\n`);
  };

/** Streams an answer, a chunk for each piece. */
export const says = (...pieces: string[]) => streams(...pieces.map((content) => ({ content })));

/** The same, but the network hands it over a few bytes at a time, within lines and within characters. */
export const saysInFragments =
  (content: string, size = 7): ChatReply =>
  async (response) => {
    startStream(response);
    const bytes = Buffer.from(`${chunk({ content })}data: [DONE]\n\n`);
    for (let start = 0; start < bytes.length; start += size) {
      response.write(bytes.subarray(start, start + size));
      await new Promise(setImmediate);
    }
    response.end();
  };

/** Asks for tools; their arguments arrive in two pieces. */
export const callsTools = (...calls: [name: string, args: object][]) =>
  streams(
    ...calls.flatMap(([name, args], index) => {
      const text = JSON.stringify(args);
      const half = text.length / 2;
      const first = { index, id: `call-${index}`, function: { name, arguments: text.slice(0, half) } };
      return [
        { tool_calls: [first] },
        { tool_calls: [{ index, function: { arguments: text.slice(half) } }] },
      ];
    }),
  );

export const answersJson =
  (reply: unknown, status = 200): ChatReply =>
  (response) =>
    response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(reply));

/** Tells a failure inside a stream that began with status 200, and leaves the stream open. */
export const failsInStream =
  (message: string, code?: string): ChatReply =>
  (response) => {
    startStream(response);
    response.write(`data: ${JSON.stringify({ error: { message, code } })}\n\n`);
  };

/** Begins an answer and loses the connection. */
export const breaksOff =
  (content: string): ChatReply =>
  (response) => {
    startStream(response);
    response.write(chunk({ content }), () => response.destroy());
  };

/** Begins an answer, or not even that, and says nothing more. */
export const fallsSilent =
  (content?: string): ChatReply =>
  (response) => {
    if (content === undefined) return;
    startStream(response);
    response.write(chunk({ content }));
  };

/** An endpoint of the OpenAI protocol on loopback; `config` is what a credential of type ai-openai says of it. */
export async function startChatEndpoint(
  usualReply: (body: ChatCall['body']) => ChatReply = () => says('好的。'),
) {
  const calls: ChatCall[] = [];
  const replies: ChatReply[] = [];
  const server = createServer(async (request, response) => {
    const { url: path = '', headers } = request;
    const stopped = once(response, 'close').then(() => !response.writableFinished);
    const body = (await json(request)) as ChatCall['body'];
    calls.push({ path, authorization: headers.authorization ?? '', body, stopped });
    await (replies.shift() ?? usualReply(body))(response);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  return {
    config: {
      baseUrl: `http://127.0.0.1:${port}/v1`,
      apiKey: 'sk-test',
      model: 'test-model',
      multimodal: true,
    },
    calls,
    /** The next requests are answered like this, one reply each; others with the usual reply. */
    answer: (...next: ChatReply[]) => replies.push(...next),
    async stop() {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
