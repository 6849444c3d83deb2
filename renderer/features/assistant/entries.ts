import type { AiChatMessage } from '@bridge/ai';

/** Under a symbol, which no file holds. */
const THOUGHTS = Symbol('thoughts');

/** What stands in a conversation: a question, an answer, the call of a tool or a failure. */
export interface AiChatEntry {
  /** An imported conversation can hold other words here. */
  role: AiChatMessage['role'];
  content: string;
  image?: string;
  isError?: boolean;
  /** The endpoint did not take this question: no later request brings it along, or what was answered to it. */
  isRefused?: boolean;
  /** What led to an answer. Only the model of that credential gets it back. */
  [THOUGHTS]?: { text: string; credentialId: number | string };
  isToolCall?: boolean;
  toolName?: string;
  toolDetail?: string;
  toolStatus?: 'running' | 'done' | 'error';
  toolResult?: string;
}

/** As many messages as a request takes. */
const HISTORY_LENGTH = 20;

const TOOL_LABELS: Record<string, string | undefined> = {
  get_feature_docs: '查阅功能文档',
  get_skill: '查阅使用技巧',
  get_page_nav: '查阅页面导航',
  web_search: '联网搜索',
};

/** What the call is about: the first text among its arguments. */
function getToolDetail(args: string): string {
  try {
    const texts = Object.values(JSON.parse(args) as object).filter((value) => typeof value === 'string');
    return texts[0] ?? '';
  } catch {
    return '';
  }
}

export const toolEntry = (name: string, args: string): AiChatEntry => ({
  role: 'assistant',
  content: '',
  isToolCall: true,
  toolName: TOOL_LABELS[name] ?? name,
  toolDetail: getToolDetail(args),
  toolStatus: 'running',
});

export const errorEntry = (content: string): AiChatEntry => ({ role: 'assistant', content, isError: true });

export const isReply = ({ role, isToolCall }: AiChatEntry) => role === 'assistant' && !isToolCall;

/** The picture of an entry. A file that was imported can name other addresses, which nothing may load. */
export const imageOf = ({ image }: AiChatEntry) =>
  typeof image === 'string' && image.startsWith('data:image/') ? image : undefined;

export function keepThoughts(entry: AiChatEntry, text: string, credentialId: number | string): void {
  entry[THOUGHTS] = { text, credentialId };
}

const isTold = ({ role, isError, isToolCall, isRefused }: AiChatEntry) =>
  /^(user|assistant)$/.test(role) && !isError && !isToolCall && !isRefused;

/** What a credential's model is told of the conversation. */
export function historyOf(entries: AiChatEntry[], credentialId: number | string): AiChatMessage[] {
  return entries
    .filter(isTold)
    .slice(-HISTORY_LENGTH)
    .map((entry) => {
      const image = imageOf(entry);
      const thoughts = entry[THOUGHTS];
      return {
        role: entry.role,
        content: entry.content,
        ...(image && { image }),
        ...(thoughts?.credentialId === credentialId && { thoughts: thoughts.text }),
      };
    });
}
