import { event, message, request } from './declare';

/** What the operator and the assistant say, as the windows send it. */
export interface AiChatMessage {
  role: 'user' | 'assistant';
  content: string;
  /** A data URL that begins with "data:image/". */
  image?: string;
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
  /** The next piece of the answer. */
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
}
export interface AiErrorEvent extends OfRequest {
  message: string;
}
export type AiCancelledEvent = OfRequest;

export const ai = {
  /** Starts a turn and returns its id; done, error or cancelled ends it, exactly one of them. */
  'ai:chat': request<(chat: AiChatRequest) => string>(),
  'ai:chat:cancel': message<(requestId: string) => void>(),
  /** Returns the chosen file's path. */
  'ai:select-image': request<() => string | null>(),
  /** Returns a data URL; refuses other types than png, jpg, gif and webp, and files over 4 MiB. */
  'ai:read-image': request<(path: string) => string>(),
  'ai:chat:chunk': event<(chunk: AiChunkEvent) => void>(),
  'ai:chat:done': event<(done: AiDoneEvent) => void>(),
  'ai:chat:error': event<(error: AiErrorEvent) => void>(),
  'ai:chat:cancelled': event<(cancelled: AiCancelledEvent) => void>(),
  'ai:chat:tool_start': event<(start: AiToolStartEvent) => void>(),
  'ai:chat:tool_end': event<(end: AiToolEndEvent) => void>(),
  /** Saves a conversation; false when the operator closed the dialog. */
  'ai:export-messages': request<(conversation: string) => boolean>(),
  /** Returns the chosen file's text, unread. */
  'ai:import-messages': request<() => string | null>(),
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
  'web-search:getConfig': request<() => WebSearchConfig>(),
  'web-search:setConfig':
    request<(config: Pick<WebSearchConfig, 'enabled' | 'credentialId'>) => WebSearchConfig>(),
  'web-search:getStatus': request<() => WebSearchStatus | null>(),
};
