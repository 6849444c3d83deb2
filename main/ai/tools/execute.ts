import { messageOf } from '../../core/ipc';
import type { ToolCall } from '../protocol';
import type { WebSearchContext } from '../web-search/context';
import { executeWebSearch } from '../web-search/search';
import { executeGetFeatureDocs, executeGetPageNav, executeGetSkill } from './manual';

/** What the model is told; a failure too is only a text for it. */
export interface ToolResult {
  success: boolean;
  result: string;
}

interface ToolContext {
  webSearch: WebSearchContext | null;
  /** Ends what the operator no longer waits for. */
  signal: AbortSignal;
}

type Executor = (args: Record<string, unknown>, context: ToolContext) => ToolResult | Promise<ToolResult>;

const toolExecutors = new Map<string, Executor>([
  ['get_feature_docs', executeGetFeatureDocs],
  ['get_skill', executeGetSkill],
  ['get_page_nav', executeGetPageNav],
  ['web_search', (args, { webSearch, signal }) => executeWebSearch(args, webSearch, signal)],
]);

/** Runs what the model asked for. Never fails. */
export async function executeTool(
  { name, arguments: args }: Pick<ToolCall, 'name' | 'arguments'>,
  context: ToolContext,
): Promise<ToolResult> {
  const execute = toolExecutors.get(name);
  if (!execute) return { success: false, result: `工具 "${name}" 不存在` };
  try {
    return await execute((JSON.parse(args || '{}') as Record<string, unknown> | null) ?? {}, context);
  } catch (error) {
    return { success: false, result: `工具执行失败: ${messageOf(error)}` };
  }
}
