import { event, eventEnd, message, request } from './declare';

/** What the operator and the assistant say, as the windows send it. */
export interface AiChatMessage {
  role: 'user' | 'assistant';
  content: string;
  /** A data URL that begins with "data:image/". */
  image?: string;
  /** What the model thought before it answered. Some want it back; nobody else sees it. */
  thoughts?: string;
}

/** Where a question was asked: the assistant gets the advice that fits the page. */
export type AiScenarioKey =
  | 'ask-ai'
  | 'container-editor'
  | 'redis-manage'
  | 'mysql-manage'
  | 'pg-manage'
  | 'dns-resolve'
  | 'resource-monitor'
  | 'web-chart'
  | 'site-manage'
  | 'qel-site'
  | 'relayline';

export interface AiChatRequest {
  /** A credential of type ai-openai. */
  credentialId: number | string;
  /** 1 to 20, oldest first. */
  messages: AiChatMessage[];
  /** Empty: none. */
  scenarioKey?: AiScenarioKey | '';
}

/** Every event of a turn names the id that `ai:chat` answered. */
interface OfRequest {
  requestId: string;
}

export interface AiChunkEvent extends OfRequest {
  /** The next piece of the answer. Empty: the model thinks, or is asked again. */
  content: string;
}
export interface AiToolStartEvent extends OfRequest {
  name: string;
  /** The arguments as the model wrote them: JSON text, possibly empty or broken. */
  args: string;
}
export interface AiToolEndEvent extends OfRequest {
  name: string;
  success: boolean;
  /** Characters of the tool's result. */
  length: number;
}
export interface AiDoneEvent extends OfRequest {
  /** As the endpoint counts it. */
  usage: unknown;
  /** To be sent along with the answer from now on. */
  thoughts?: string;
  /** Why the answer is not whole. */
  notice?: string;
}
export interface AiErrorEvent extends OfRequest {
  message: string;
  /** The endpoint does not take this question; later requests go without it. */
  isRefused?: boolean;
}
export type AiCancelledEvent = OfRequest;

export const ai = {
  /** Starts a turn and returns its id; done, error or cancelled ends it, exactly one of them. */
  aiChat: request<(chat: AiChatRequest) => string>('ai:chat'),
  aiChatCancel: message<(requestId: string) => void>('ai:chat:cancel'),
  /** Returns the chosen file's path. */
  aiSelectImage: request<() => string | null>('ai:select-image'),
  /** Returns a data URL; refuses other types than png, jpg, gif and webp, and files over 4 MiB. */
  aiReadImage: request<(path: string) => string>('ai:read-image'),
  aiChatOnChunk: event<(chunk: AiChunkEvent) => void>('ai:chat:chunk'),
  aiChatOffChunk: eventEnd('ai:chat:chunk'),
  aiChatOnDone: event<(done: AiDoneEvent) => void>('ai:chat:done'),
  aiChatOffDone: eventEnd('ai:chat:done'),
  aiChatOnError: event<(error: AiErrorEvent) => void>('ai:chat:error'),
  aiChatOffError: eventEnd('ai:chat:error'),
  aiChatOnCancelled: event<(cancelled: AiCancelledEvent) => void>('ai:chat:cancelled'),
  aiChatOffCancelled: eventEnd('ai:chat:cancelled'),
  aiChatOnToolStart: event<(start: AiToolStartEvent) => void>('ai:chat:tool_start'),
  aiChatOffToolStart: eventEnd('ai:chat:tool_start'),
  aiChatOnToolEnd: event<(end: AiToolEndEvent) => void>('ai:chat:tool_end'),
  aiChatOffToolEnd: eventEnd('ai:chat:tool_end'),
  /** Saves a conversation; false when the operator closed the dialog. */
  aiExportMessages: request<(conversation: string) => boolean>('ai:export-messages'),
  /** Returns the chosen file's text, unread. */
  aiImportMessages: request<() => string | null>('ai:import-messages'),
};

export interface WebSearchConfig {
  enabled: boolean;
  /** A credential of type ai-web-search; 0 for none. */
  credentialId: number;
  /** ISO-8601, UTC; absent until the setting is first saved. */
  updatedAt?: string;
}

/** How the last web search since the start ended. */
export interface WebSearchStatus {
  status: 'success' | 'failed';
  /** ISO-8601, UTC. */
  time: string;
  error: string | null;
}

export const webSearch = {
  webSearchGetConfig: request<() => WebSearchConfig>('web-search:getConfig'),
  webSearchSetConfig:
    request<(config: Pick<WebSearchConfig, 'enabled' | 'credentialId'>) => WebSearchConfig>(
      'web-search:setConfig',
    ),
  webSearchGetStatus: request<() => WebSearchStatus | null>('web-search:getStatus'),
};
