import { CONTEXT_LENGTH, OFFENCE, type EndpointFailure } from './failure';
import type { AiSettings } from './model-settings';

/** How a question is put. Endpoints and models differ in what they take, and tell it only when they refuse. */
export interface RequestForm {
  /** The name of an answer's limit; null where none is taken. */
  maxTokens: 'max_tokens' | 'max_completion_tokens' | null;
  temperature: boolean;
  tools: boolean;
  stream: boolean;
  /** What the model thinks goes back with its answers if the endpoint has sent it, or wants it. */
  thoughts: 'unknown' | 'sent' | 'wanted' | 'refused';
  /** The share of the earlier conversation that goes along. */
  history: number;
}

type Remedy = (form: RequestForm) => Partial<RequestForm> | false | 0 | null;

const withLessHistory: Remedy = ({ history }) => history && { history: history === 1 ? 0.5 : 0 };
const withoutHistory: Remedy = ({ history }) => history && { history: 0 };
const withoutTools: Remedy = ({ tools }) => tools && { tools: false };

const WHERE_OFFENDED: [refusal: RegExp, remedy: Remedy] = [OFFENCE, withoutHistory];

/**
 * What helps against a refusal, tested on its status and words. The first that still changes something is next, and
 * none is ever taken back: a question is repeated a few times at most.
 */
const REMEDIES: [refusal: RegExp, remedy: Remedy][] = [
  [CONTEXT_LENGTH, ({ maxTokens }) => maxTokens && { maxTokens: null }],
  [CONTEXT_LENGTH, withLessHistory],
  [/^413/, withLessHistory],
  [/reasoning_content/, ({ thoughts }) => thoughts === 'unknown' && { thoughts: 'wanted' }],
  [/reasoning_content/, ({ thoughts }) => thoughts === 'sent' && { thoughts: 'refused' }],
  // Earlier answers may lack theirs.
  [/reasoning_content/, ({ history }) => history && { history: 0, thoughts: 'wanted' }],
  [/max_tokens/, ({ maxTokens }) => maxTokens === 'max_tokens' && { maxTokens: 'max_completion_tokens' }],
  [
    /max_(completion_|output_)?tokens|maxOutputTokens|maximum tokens you requested/,
    ({ maxTokens }) => maxTokens && { maxTokens: null },
  ],
  // OpenAI streams some models only to organizations that it has verified.
  [/^400.*"param":\s*"stream"/s, ({ stream }) => stream && { stream: false }],
  [/temperature/, ({ temperature }) => temperature && { temperature: false }],
  [/\btools\b|\btool.choice\b|\btool use\b/, withoutTools],
  [/(function|tool) call(ing)?\W+is not (supported|enabled)|support (function|tool) call/i, withoutTools],
  // What the endpoint cannot bear may stand in the earlier conversation.
  [/^400/, withoutHistory],
  WHERE_OFFENDED,
];

/** Key, balance and rate are no matter of form. A filter that answers with the same status may repeat the question. */
const OTHER_MATTERS = [401, 402, 403, 429];

/** The form to repeat a refused question in, if there is one. */
export function otherForm(form: RequestForm, { status, words }: EndpointFailure): RequestForm | undefined {
  const remedies = OTHER_MATTERS.includes(status) ? [WHERE_OFFENDED] : REMEDIES;
  for (const [refusal, remedy] of remedies) {
    const change = refusal.test(`${status} ${words}`) && remedy(form);
    if (change) return { ...form, ...change };
  }
  return undefined;
}

const USUAL = {
  maxTokens: 'max_tokens',
  temperature: true,
  tools: true,
  stream: true,
  thoughts: 'unknown',
} as const;

/** What was taken since the start, by endpoint and model. A setting that has changed since may be taken again. */
const known = new Map<string, Omit<RequestForm, 'history'>>();

const keyOf = ({ baseUrl, model, maxTokens, temperature }: AiSettings) =>
  [baseUrl, model, maxTokens, temperature].join(' ');

export const knownForm = (settings: AiSettings) => known.get(keyOf(settings)) ?? USUAL;

export const rememberForm = (settings: AiSettings, form: RequestForm) =>
  void known.set(keyOf(settings), form);
