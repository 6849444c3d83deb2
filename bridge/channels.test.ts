/*
 * Flattens the declared channels, without the local methods, then pins how many requests, messages
 * and events there are and that no channel is used twice.
 */
import { expect, test } from 'vitest';
import { channels } from './channels';

const declared = Object.entries(channels).flatMap(([name, method]) =>
  method.kind === 'local' ? [] : [{ name, ...method }],
);
const ofKind = (kind: string) => declared.filter((method) => method.kind === kind);

test('the bridge is whole', () => {
  expect(ofKind('request')).toHaveLength(159);
  expect(ofKind('message')).toHaveLength(19);
  expect(ofKind('event')).toHaveLength(22);
});

test('no two methods share a channel, except the two of an event', () => {
  const events = ofKind('event').map(({ name, channel }) => [name, channel]);
  // Turns `aiChatOffChunk` into `aiChatOnChunk`, so the comparison demands an end for each event,
  // on the same channel and in the same order.
  const ends = ofKind('eventEnd').map(({ name, channel }) => [
    name.replace('Off', 'On').replace(/^off/, 'on'),
    channel,
  ]);
  expect(ends).toEqual(events);
  const others = declared.filter(({ kind }) => kind !== 'eventEnd').map(({ channel }) => channel);
  expect(new Set(others)).toHaveLength(others.length);
});
