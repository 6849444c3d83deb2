import type { AiChatMessage } from '@bridge/ai';
import { requestMessages, toolRequestMessage } from './conversation';
import { streamRound } from './exchange';
import { resolveAiConfig } from './model-settings';
import type { RequestMessage, ToolCall } from './protocol';
import { toolDefinitions, webSearchTool } from './tools/definitions';
import { executeTool } from './tools/execute';
import type { WebSearchContext } from './web-search/context';
import { recordWebSearchStatus } from './web-search/status';

const MAX_TOOL_ROUNDS = 10;
const LIMIT_NOTICE = '\n\n*（已达工具调用轮次上限，本轮回答已结束）*';

export interface ChatOptions {
  systemPrompt: string;
  signal: AbortSignal;
  onToolStart: (name: string, args: string) => void;
  /** The length is that of the tool's result. */
  onToolEnd: (name: string, success: boolean, length: number) => void;
  /** Null: the model cannot search the web. */
  webSearchContext: WebSearchContext | null;
}

async function runTool(call: ToolCall, options: ChatOptions): Promise<RequestMessage> {
  options.onToolStart(call.name, call.arguments);
  const { success, result } = await executeTool(call, { webSearch: options.webSearchContext });
  options.onToolEnd(call.name, success, result.length);
  if (call.name === webSearchTool.function.name) recordWebSearchStatus(success, result);
  return { role: 'tool', tool_call_id: call.id, content: result };
}

/** Answers one turn of a conversation; the model may use its tools on the way. */
export async function chat(
  credentialId: number,
  messages: AiChatMessage[],
  options: ChatOptions,
  onChunk: (text: string) => void,
  onDone: (usage?: unknown) => void,
): Promise<void> {
  const settings = resolveAiConfig(credentialId);
  if (!settings.multimodal && messages.some(({ image }) => image))
    throw new Error('当前模型不支持图片输入，请切换支持多模态的模型');

  const allMessages = requestMessages(options.systemPrompt, messages);
  const tools = options.webSearchContext ? [...toolDefinitions, webSearchTool] : toolDefinitions;
  for (let round = 0; round < MAX_TOOL_ROUNDS; round++) {
    const exchange = await streamRound(settings, allMessages, options.signal, onChunk, tools);
    if (!exchange.toolCalls.length) return onDone(exchange.usage);
    allMessages.push(toolRequestMessage(exchange));
    for (const call of exchange.toolCalls) allMessages.push(await runTool(call, options));
  }
  onChunk(LIMIT_NOTICE);
  onDone();
}
