/*
 * Feeds `otherForm` one refusal after another and checks which members of the form change, in
 * which order, until it has nothing more to offer. Each row of the table holds a status, the words
 * of a refusal and the expected changes. `attempts` plays the part of an endpoint that keeps
 * refusing with the same words, so a row pins both the order of the remedies and the point where
 * they run out.
 */
import { expect, test } from 'vitest';
import { EndpointFailure } from './failure';
import { otherForm, type RequestForm } from './request-form';

/**
 * The start of each row: the whole earlier conversation goes along and nothing has been learned
 * yet. The expected changes are differences from these values.
 */
const USUAL: RequestForm = {
  maxTokens: 'max_tokens',
  temperature: true,
  tools: true,
  stream: true,
  thoughts: 'unknown',
  history: 1,
};

/** What changes from one attempt to the next while the endpoint goes on refusing with the same words. */
function attempts(failure: EndpointFailure): Partial<RequestForm>[] {
  // For the context length of 16384 the rounds give no limit, then history 0.5, then history 0,
  // and then `undefined` ends the loop. It ends only because a remedy that has nothing left to
  // change gives way.
  const changes: Partial<RequestForm>[] = [];
  let form = USUAL;
  for (let next; (next = otherForm(form, failure)); form = next) {
    // A remedy may set a member to the value that it already has: the last one for
    // `reasoning_content` sets `thoughts` to 'wanted' again. Comparing the values leaves just the
    // history in that step.
    const changed = Object.entries(next).filter(([name, value]) => form[name as keyof RequestForm] !== value);
    changes.push(Object.fromEntries(changed));
  }
  return changes;
}

/**
 * Shared as one object because the last assertion compares it by identity.
 */
const alone = { history: 0 };
const noLimit = { maxTokens: null };
const noTools = { tools: false };

test.each<[status: number, words: string, changes: Partial<RequestForm>[]]>([
  [400, 'The `reasoning_content` in the thinking mode must be passed back', [{ thoughts: 'wanted' }, alone]],
  [
    400,
    'reasoning_content is missing in assistant tool call message at index 2',
    [{ thoughts: 'wanted' }, alone],
  ],
  [400, "'max_tokens' is not supported", [{ maxTokens: 'max_completion_tokens' }, noLimit, alone]],
  [400, 'it has a maxOutputTokens value of 131072 but the supported range is from 1', [noLimit, alone]],
  [400, 'The maximum tokens you requested exceeds the model limit of 8192', [noLimit, alone]],
  [400, "This model's maximum context length is 16384 tokens", [noLimit, { history: 0.5 }, alone]],
  [400, 'invalid temperature: only 1 is allowed for this model', [{ temperature: false }, alone]],

  [400, 'gemma3:latest does not support tools', [noTools, alone]],
  [400, '"auto" tool choice requires --enable-auto-tool-choice', [noTools, alone]],
  [404, 'No endpoints found that support tool use', [noTools]],
  [400, 'Function call is not supported for this model.', [noTools, alone]],
  [400, '<400> InternalError.Algo.InvalidParameter: The tool call is not supported.', [noTools, alone]],
  [400, 'Function calling is not enabled for models/gemma-3-27b-it', [noTools, alone]],
  [400, "Only {'qwen2.5-instruct'} support tool calls", [noTools, alone]],
  [500, 'function calling is not supported yet', [noTools]],
  [400, 'Function call is missing a thought_signature', [alone]],
  [400, 'Function call arguments is not valid JSON', [alone]],
  [400, 'tool call result does not follow tool call (2013)', [alone]],
  [400, 'Tool call id is not found, so it is not supported', [alone]],
  [400, 'Please ensure that function call turn comes immediately after a user turn', [alone]],

  [400, '{ "error": { "param": "stream", "code": "unsupported_value" } }', [{ stream: false }, alone]],
  [400, '{"error":{"message":"stream error: stream ID 5; INTERNAL_ERROR","param":""}}', [alone]],
  [400, '{"error":{"message":"Unknown parameter","param":"stream_options"}}', [alone]],
  [502, 'stream error: stream ID 5; INTERNAL_ERROR', []],

  [422, 'input new_sensitive (1026)', [alone]],
  [451, '{"error":{"type":"censorship_blocked"}}', [alone]],
  [200, '{"code":"data_inspection_failed"}', [alone]],
  [403, '{"error":{"metadata":{"flagged_input":"…"}}}', [alone]],
  [403, '{"error":{"metadata":{"flagged_input":"Which tools show the temperature?"}}}', [alone]],
  [404, 'Model names are case-sensitive', []],
  [404, '模型名称对大小写敏感', []],
  [429, 'Rate limit reached for omni-moderation-latest', []],
  [401, 'Never share sensitive information such as your key', []],
  [415, 'Inappropriate Content-Type', []],
  [503, 'The moderation service is busy', []],
])('%i %s', (status, words, changes) => {
  const failure = new EndpointFailure(status, words);
  expect(attempts(failure)).toEqual(changes);
  // A row that starts by dropping the history must use `alone` itself: a fresh `{ history: 0 }`
  // would pass the check above and fail here for a status such as 422. Among statuses other than
  // 400, those rows are the ones expected to count as refused.
  expect(failure.isRefused).toBe(status === 400 || changes[0] === alone);
});
