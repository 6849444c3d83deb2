/*
 * Runs the model's `web_search` call: checks the query and the context, picks the service by its
 * provider and turns the findings into numbered text. Failures become a result that starts with
 * `FAILED`, except when the operator has stopped the turn.
 */
import { messageOf } from '../../core/ipc';
import { logger } from '../../core/logger';
import type { ToolResult } from '../tools/execute';
import type { WebSearchContext } from './context';
import { searchServices, type SearchItem } from './services';
import { FAILED } from './status';

const TITLE = '联网搜索';
const MAX_SNIPPET_LEN = 300;

/**
 * 300 characters pass unchanged; of 301 the first 300 remain, followed by three dots.
 */
const shortened = (snippet: string) =>
  snippet.length > MAX_SNIPPET_LEN ? `${snippet.slice(0, MAX_SNIPPET_LEN)}...` : snippet;

const headline = (query: string) => `【联网搜索结果】查询词：${query}`;

/** What was found, as text for the model. */
function formatSearchResults(query: string, items: SearchItem[]): string {
  // Empty members get no line, and the empty string at the end of each entry sets it apart from
  // the next. `trimEnd` removes the last one.
  const entries = items.flatMap(({ title, url, snippet, source, date }, index) => [
    `${index + 1}. ${title || '(无标题)'}`,
    ...(url ? [`   链接：${url}`] : []),
    ...(snippet ? [`   摘要：${shortened(snippet)}`] : []),
    ...(source ? [`   来源：${source}`] : []),
    ...(date ? [`   时间：${date}`] : []),
    '',
  ]);
  return [headline(query), '', ...entries].join('\n').trimEnd();
}

const failure = (reason: string): ToolResult => ({ success: false, result: `${FAILED} ${reason}` });

export async function executeWebSearch(
  { query: wanted }: { query?: unknown },
  context: WebSearchContext | null,
  signal: AbortSignal,
): Promise<ToolResult> {
  // Arguments come from the model, so a query that is no string is treated like a blank one.
  const query = typeof wanted === 'string' ? wanted.trim() : '';
  if (!query) return failure('缺少搜索关键词');
  if (!context) return failure('联网搜索未配置');
  logger.info(TITLE, `${context.provider} 查询: ${query}`);
  const search = searchServices.get(context.provider);
  if (!search) return failure(`不支持的服务商：${context.provider}`);
  try {
    const items = await search(query, { ...context, signal });
    if (!items.length) return { success: true, result: `${headline(query)}\n\n未找到相关结果。` };
    return { success: true, result: formatSearchResults(query, items) };
  } catch (error) {
    // A stopped search is no failure of the service. Throwing here keeps it out of the log, and
    // `executeTool` catches what is thrown.
    signal.throwIfAborted();
    logger.error(TITLE, `查询失败: ${messageOf(error)}`);
    return failure(messageOf(error));
  }
}
