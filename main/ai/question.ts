import { requestMessages } from './conversation';
import { streamRound } from './exchange';
import { EndpointFailure } from './failure';
import type { AiSettings } from './model-settings';
import type { Exchange, RequestMessage, SaidMessage, ToolDefinition } from './protocol';
import { knownForm, otherForm, rememberForm, type RequestForm } from './request-form';

export interface Question {
  systemPrompt: string;
  /** The conversation; the question is its last message. */
  said: SaidMessage[];
  tools: ToolDefinition[];
  signal: AbortSignal;
  /** An empty text is a sign of life: the model thinks, or is asked again. */
  onChunk: (text: string) => void;
}

/** Returns what puts the question, together with all that the model has looked up for it so far. */
export function prepareQuestion(
  settings: AiSettings,
  { systemPrompt, said, tools, signal, onChunk }: Question,
): (lookedUp: RequestMessage[]) => Promise<Exchange> {
  const history = said.length > 1 ? 1 : 0;
  let form: RequestForm = { ...knownForm(settings), history };

  /** Repeats what was refused in other forms, until the endpoint takes one. */
  return async function ask(lookedUp) {
    let hasBegun = false;
    const pass = (text: string) => {
      hasBegun ||= Boolean(text);
      onChunk(text);
    };
    const parameters = {
      stream: form.stream,
      ...(form.maxTokens && { [form.maxTokens]: settings.maxTokens }),
      ...(form.temperature && { temperature: settings.temperature }),
      ...(form.tools && tools.length && { tools }),
    };
    try {
      const messages = requestMessages(systemPrompt, said, lookedUp, form);
      const exchange = await streamRound(settings, messages, parameters, signal, pass);
      if (exchange.thoughts !== undefined && form.thoughts === 'unknown') form.thoughts = 'sent';
      if (form.history === history) rememberForm(settings, form);
      return exchange;
    } catch (error) {
      const other = error instanceof EndpointFailure && !hasBegun && otherForm(form, error);
      if (!other) throw error;
      form = other;
      onChunk('');
      return ask(lookedUp);
    }
  };
}
