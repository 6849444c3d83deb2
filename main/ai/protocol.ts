/** What the chat endpoint is sent and answers, as far as the assistant uses it. */

export interface ToolCall {
  id: string;
  name: string;
  /** JSON text as the model wrote it. */
  arguments: string;
  /** Gemini's signature, which it wants back. */
  extra_content?: unknown;
}

export type ContentPart = { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

/** OpenRouter's form of a thought: a text, a summary, or data that only the model's maker can read. */
export interface ReasoningDetail {
  type?: string;
  index?: number;
  text?: string | null;
  summary?: string | null;
  data?: string | null;
}

/** What the operator or the model has said. */
export interface SaidMessage {
  role: 'user' | 'assistant';
  content: string | ContentPart[] | null;
  /** What the model thought before. */
  reasoning_content?: string;
  reasoning_details?: ReasoningDetail[];
  tool_calls?: { id: string; type: 'function'; function: Omit<ToolCall, 'id'>; extra_content?: unknown }[];
}

export type RequestMessage =
  { role: 'system'; content: string } | SaidMessage | { role: 'tool'; tool_call_id: string; content: string };

export interface ToolDefinition {
  type: 'function';
  function: { name: string; description: string; parameters: object };
}

/** A piece of a tool call; in a plain reply the whole. */
export interface ToolCallPiece {
  index?: number;
  id?: string;
  function?: { name?: string; arguments?: string };
  extra_content?: unknown;
}

export interface AnswerPiece {
  role?: string;
  content?: string | { type: string; text?: string }[] | null;
  reasoning_content?: string | null;
  reasoning_details?: ReasoningDetail[] | null;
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
  /** Undefined where the endpoint has no field for them. */
  thoughts: string | undefined;
  /** The same in OpenRouter's form, with signatures that some models want back. */
  details: ReasoningDetail[] | undefined;
  toolCalls: ToolCall[];
  finishReason: string;
  usage: unknown;
}
