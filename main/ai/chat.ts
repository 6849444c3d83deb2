import type { AiChatMessage, AiDoneEvent } from '@bridge/ai';
import { saidMessages, toolRequestMessage } from './conversation';
import { resolveAiConfig } from './model-settings';
import type { RequestMessage, ToolCall } from './protocol';
import { prepareQuestion } from './question';
import { toolDefinitions, webSearchTool } from './tools/definitions';
import { executeTool } from './tools/execute';
import type { WebSearchContext } from './web-search/context';
import { recordWebSearchStatus } from './web-search/status';

const MAX_TOOL_ROUNDS = 10;
/** In one answer. A search costs the operator money. */
const MAX_TOOL_CALLS = 50;
/** Characters that a window has to draw for one answer. No model writes as many. */
const LONGEST_ANSWER = 300_000;
const NOT_RUN = `本轮回答最多调用 ${MAX_TOOL_CALLS} 次工具，此次调用未执行，请根据已有结果回答。`;
const LIMIT_NOTICE = '\n\n*（已达工具调用轮次上限，本轮回答已结束）*';

/** Why an answer is not whole, by the endpoint's word for it, which details may follow. */
const CUT_SHORT = new Map([
  [
    'length',
    '回答达到了长度上限，没有写完。可在凭证管理中更改该凭证的“最大输出 Token”，超过模型上限的值不起作用',
  ],
  ['content_filter', '内容被服务商拦截'],
  ['sensitive', '内容被服务商拦截'],
  ['insufficient_system_resource', '服务商中断了回答，请重试'],
  ['network_error', '服务商中断了回答，请重试'],
  ['function_call_filter', '服务商中断了回答，请重试'],
  ['error', '服务商中断了回答，请重试'],
]);

export interface ChatOptions {
  systemPrompt: string;
  signal: AbortSignal;
  onToolStart: (name: string, args: string) => void;
  /** The length is that of the tool's result. */
  onToolEnd: (name: string, success: boolean, length: number) => void;
  /** Null: the model cannot search the web. */
  webSearchContext: WebSearchContext | null;
}

async function runTool(call: ToolCall, options: ChatOptions): Promise<string> {
  const { signal, webSearchContext: webSearch } = options;
  options.onToolStart(call.name, call.arguments);
  const { success, result } = await executeTool(call, { webSearch, signal });
  options.onToolEnd(call.name, success, result.length);
  signal.throwIfAborted();
  if (call.name === webSearchTool.function.name) recordWebSearchStatus(success, result);
  return result;
}

/** Answers one turn of a conversation; the model may use its tools on the way. */
export async function chat(
  credentialId: number,
  messages: AiChatMessage[],
  options: ChatOptions,
  onChunk: (text: string) => void,
  onDone: (ending: Partial<AiDoneEvent>) => void,
): Promise<void> {
  const settings = resolveAiConfig(credentialId);
  if (!settings.multimodal && messages.some(({ image }) => image))
    throw new Error('当前模型不支持图片输入，请切换支持多模态的模型');

  let calls = 0;
  let length = 0;
  function count(text: string): void {
    length += text.length;
    if (length > LONGEST_ANSWER) throw new Error(`回答过长，超过 ${LONGEST_ANSWER} 字`);
  }
  function say(text: string): void {
    count(text);
    onChunk(text);
  }

  const ask = prepareQuestion(settings, {
    systemPrompt: options.systemPrompt,
    said: saidMessages(messages),
    tools: options.webSearchContext ? [...toolDefinitions, webSearchTool] : toolDefinitions,
    signal: options.signal,
    onChunk: say,
  });
  const lookedUp: RequestMessage[] = [];
  for (let round = 0; round < MAX_TOOL_ROUNDS; round++) {
    const exchange = await ask(lookedUp);
    const notice = CUT_SHORT.get(/^\w*/.exec(exchange.finishReason)![0]);
    if (notice || !exchange.toolCalls.length)
      return onDone({ usage: exchange.usage, thoughts: exchange.thoughts, notice });
    lookedUp.push(toolRequestMessage(exchange));
    // Endpoints refuse a conversation in which a call has no result.
    for (const call of exchange.toolCalls) {
      count(call.name + call.arguments);
      const content = ++calls > MAX_TOOL_CALLS ? NOT_RUN : await runTool(call, options);
      lookedUp.push({ role: 'tool', tool_call_id: call.id, content });
    }
  }
  onChunk(LIMIT_NOTICE);
  onDone({});
}
