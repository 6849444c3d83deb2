/*
 * Measures how long the main loop stalls while a chat with large images is sent. The main
 * process's chat function is called in this thread with Electron stubbed, and a worker thread
 * plays the endpoint with one fixed reply. The database has to be open before the credential is
 * created, and the credential leads the chat to the worker's port.
 */
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { vi } from 'vitest';
import type { AiChatMessage } from '@bridge/ai';
import { ms } from './figure';
import { longestStall } from './stall';

vi.mock('electron', () => import('../electron-stub'));

export const name = 'AI 对话携带五张 4 MB 图片';

/**
 * 4 MB become about 5.6 million characters in base64, so the five messages carry some 28 million.
 */
const image = `data:image/png;base64,${Buffer.alloc(4 * 1024 * 1024, 7).toString('base64')}`;
const messages = Array<AiChatMessage>(5).fill({ role: 'user', content: '图里是什么？', image });

/** In a thread of its own, so that only the sending is measured. */
const ENDPOINT = `
  const { parentPort } = require('node:worker_threads');
  const reply = JSON.stringify({ choices: [{ message: { content: '猫' } }] });
  const server = require('node:http').createServer((request, response) =>
    request.resume().on('end', () => response.end(reply)));
  server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port));`;

export async function run() {
  const { database } = await import('../../main/core/database');
  const { create } = await import('../../main/credential/store');
  const { chat } = await import('../../main/ai/chat');
  await database.init();
  const endpoint = new Worker(ENDPOINT, { eval: true });
  // With port 0 the system picks a free one, and the worker posts it once it listens; the
  // credential cannot be written earlier.
  const [port] = (await once(endpoint, 'message')) as [number];
  const config = { baseUrl: `http://127.0.0.1:${port}`, apiKey: 'k', model: 'm', multimodal: true };
  const { id } = create({ name: '模型', type: 'ai-openai', config: JSON.stringify(config), enabled: 1 });

  const nothing = () => {};
  const options = {
    systemPrompt: '你是 Vessa。',
    signal: new AbortController().signal,
    onToolStart: nothing,
    onToolEnd: nothing,
    webSearchContext: null,
  };
  const stall = await longestStall(() => chat(id, messages, options, nothing, nothing));
  await endpoint.terminate();
  database.close();
  return { 主进程最长停顿: ms(stall, { atMost: 300 }) };
}
