/** What the chat endpoint is sent and answers, as far as the assistant uses it. */

export interface ToolCall {
  id: string;
  name: string;
  /** JSON text as the model wrote it. */
  arguments: string;
}

export type ContentPart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

export type RequestMessage =
  | { role: 'system' | 'user' | 'assistant'; content: string | ContentPart[] }
  | {
      role: 'assistant';
      content: string | null;
      tool_calls: { id: string; type: 'function'; function: Omit<ToolCall, 'id'> }[];
    }
  | { role: 'tool'; tool_call_id: string; content: string };

export interface ToolDefinition {
  type: 'function';
  function: { name: string; description: string; parameters: object };
}

/** A piece of a tool call; in a plain reply the whole. */
export interface ToolCallPiece {
  index?: number;
  id?: string;
  function?: { name?: string; arguments?: string };
}

export interface AnswerPiece {
  role?: string;
  content?: string | { type: string; text?: string }[] | null;
  tool_calls?: ToolCallPiece[] | null;
}

/** A plain reply holds a `message`, a chunk of a stream a `delta`. */
export interface EndpointReply {
  choices?: { message?: AnswerPiece | null; delta?: AnswerPiece | null; finish_reason?: string | null }[];
  usage?: unknown;
  /** This and the rest tell failures. */
  error?: { message?: string; code?: unknown } | string | null;
  base_resp?: { status_code?: number; status_msg?: string } | null;
  object?: string;
  message?: string;
  code?: unknown;
}

/** What one exchange with the endpoint came to. */
export interface Exchange {
  content: string;
  toolCalls: ToolCall[];
  finishReason: string;
  usage: unknown;
}
