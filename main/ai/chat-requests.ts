/*
 * Runs chat turns for pages and lets them be cancelled. Starting a turn checks the request,
 * settles web search and prompt, and returns an id; the turn then runs on its own and reports
 * through events that carry this id. A map from id to AbortController links a later cancel to the
 * running turn.
 */
import type { WebContents } from 'electron';
import { ai } from '@bridge/ai';
import { messageOf, tell, textOf } from '../core/ipc';
import { logger } from '../core/logger';
import { detail } from '../credential/store';
import { chat, type ChatOptions } from './chat';
import { checkChat } from './chat-checks';
import { EndpointFailure } from './failure';
import { buildSystemPrompt, WEB_SEARCH_PROMPT } from './prompts';
import { getWebSearchConfig } from './web-search/config';
import { resolveWebSearchContext, type WebSearchContext } from './web-search/context';

const TITLE = 'AI 对话';
/** Of a failure. Endpoints tell theirs in pages of any length. */
const LONGEST_REASON = 10_000;

const activeRequests = new Map<string, AbortController>();

/**
 * The time in base 36 plus up to four random characters, so that turns begun in the same
 * millisecond hardly share an id.
 */
const newRequestId = () => Date.now().toString(36) + Math.random().toString(36).slice(2, 6);

/** What to search the web with; a turn goes on without it when the setting leads nowhere. */
async function webSearchOfTurn(): Promise<WebSearchContext | null> {
  const { enabled, credentialId } = await getWebSearchConfig();
  if (!enabled || credentialId <= 0) return null;
  try {
    const credential = detail(credentialId);
    return credential?.enabled ? resolveWebSearchContext(credential) : null;
  } catch (error) {
    logger.error(TITLE, `联网搜索初始化失败: ${messageOf(error)}`);
    return null;
  }
}

/** Runs a turn and tells its window everything about it; exactly one of done, cancelled and error is the last. */
async function answer(
  page: WebContents,
  requestId: string,
  { credentialId, messages }: ReturnType<typeof checkChat>,
  options: Pick<ChatOptions, 'systemPrompt' | 'signal' | 'webSearchContext'>,
): Promise<void> {
  try {
    // In the done event `usage: null` stands before the spread, so that a count in the ending
    // replaces it; the id stands after, so that nothing does.
    await chat(
      credentialId,
      messages,
      {
        ...options,
        onToolStart: (name, args) => tell(page, ai.aiChatOnToolStart, { requestId, name, args }),
        onToolEnd: (name, success, length) =>
          tell(page, ai.aiChatOnToolEnd, { requestId, name, success, length }),
      },
      (content) => tell(page, ai.aiChatOnChunk, { requestId, content }),
      (ending) => tell(page, ai.aiChatOnDone, { usage: null, ...ending, requestId }),
    );
  } catch (error) {
    // An abort is known by its name and is told as a cancel, not as a failure.
    if ((error as Error).name === 'AbortError') {
      logger.info(TITLE, '用户取消请求');
      return tell(page, ai.aiChatOnCancelled, { requestId });
    }
    const message = textOf(error, '对话失败，详情见系统日志').slice(0, LONGEST_REASON);
    // An EndpointFailure brings its own summary for the log; any other error logs the same cut
    // text that the page gets.
    const { summary, isRefused } =
      error instanceof EndpointFailure ? error : { summary: message, isRefused: false };
    logger.error(TITLE, summary);
    tell(page, ai.aiChatOnError, { requestId, message, isRefused });
  } finally {
    // cancelChat may have removed the id already; deleting it twice changes nothing.
    activeRequests.delete(requestId);
  }
}

export async function startChat(page: WebContents, value: unknown): Promise<string> {
  const request = checkChat(value);
  const webSearchContext = await webSearchOfTurn();
  const scenarioPrompt = buildSystemPrompt(request.scenarioKey);
  const systemPrompt = webSearchContext ? `${scenarioPrompt}\n\n${WEB_SEARCH_PROMPT}` : scenarioPrompt;

  const requestId = newRequestId();
  const cancelling = new AbortController();
  // Registered before the turn is scheduled, so that even a cancel arriving before its start finds
  // the controller.
  activeRequests.set(requestId, cancelling);
  // The page knows its events by the id, so that the id goes first.
  setImmediate(answer, page, requestId, request, {
    systemPrompt,
    signal: cancelling.signal,
    webSearchContext,
  });
  return requestId;
}

/**
 * An id that is unknown or finished is passed over. The turn learns of the abort through its
 * signal and tells the page itself.
 */
export function cancelChat(requestId: unknown): void {
  activeRequests.get(requestId as string)?.abort();
  activeRequests.delete(requestId as string);
}
