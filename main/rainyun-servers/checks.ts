/*
 * Checks the arguments of server requests and converts them to what the service takes, throwing on
 * a wrong one. Optional arguments that are left out stay undefined, so the defaults of the service
 * apply.
 */
import { SEARCH_TYPES } from '@bridge/rainyun-servers';
import { limitedText } from '../cloud/checks';
import { positiveInt } from '../core/checks';

const SEARCH_VALUES = SEARCH_TYPES.map(({ value }) => value);

function oneOf<Choice extends string>(value: unknown, name: string, choices: readonly Choice[]): Choice {
  // The comparison is exact: 'ID' is refused as a search type, while 'REBOOT' passes as an action
  // because validateAction lowers it first.
  if (!choices.includes(value as Choice)) throw new Error(`${name} 必须是以下值之一: ${choices.join(', ')}`);
  return value as Choice;
}

/**
 * Other types pass through unchanged, for oneOf to refuse.
 */
const lowerCase = (value: unknown) => (typeof value === 'string' ? value.toLowerCase() : value);

export const validateServerId = (value: unknown) =>
  positiveInt(value, 'serverId 必须为正整数', '缺少参数 serverId');

export function validatePaging(value: unknown, name: string, max: number): number | undefined {
  // Only undefined counts as left out; null goes on and is refused.
  if (value === undefined) return undefined;
  const number = positiveInt(value, `${name} 必须是正整数`);
  if (number > max) throw new Error(`${name} 不能超过 ${max}`);
  return number;
}

export const validateSearchType = (value: unknown) =>
  value === undefined ? undefined : oneOf(value, 'searchType', SEARCH_VALUES);

export const validateKeyword = (value: unknown) => limitedText(value, 'keyword', 100)?.trim();

/** An empty tag clears the server's. */
export function validateTagName(value: unknown): string | undefined {
  const tag = limitedText(value, 'tagName', 32)?.trim();
  // The length is taken after trimming, so ' 标 ' counts as one character and is refused.
  if (tag?.length === 1) throw new Error('标签至少 2 个字符，留空则清除');
  return tag;
}

export function validateAction(value: unknown) {
  if (!value) throw new Error('缺少参数 action');
  return oneOf(lowerCase(value), 'action', ['start', 'stop', 'reboot']);
}

export const validateConsoleType = (value: unknown) =>
  value === undefined ? undefined : oneOf(lowerCase(value), 'consoleType', ['xtermjs', 'novnc']);
