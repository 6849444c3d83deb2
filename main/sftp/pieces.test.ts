/*
 * Runs readRemoteFile against channels held in memory and compares the bytes that come out with
 * the random content behind them. A channel gives at most 20,000 bytes for a read, so a full piece
 * of 32,000 takes two reads, of 20,000 and 12,000. Size and mtime from fstat decide whether the
 * second channel may join in.
 */
import { randomBytes } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import type { Sftp } from './connection';
import { readRemoteFile } from './pieces';

vi.mock('electron', () => import('../../test/electron-stub'));

/**
 * Above the 8 MiB (4 * 2 MiB) from which a second channel is asked for; with less, second.read
 * would stay uncalled.
 */
const SIZE = 9 * 1024 * 1024;

/** A channel to a server that sends less than it is asked for, which OpenSSH never does. */
const channelTo = (content: Buffer, mtime: number, second?: Sftp) =>
  ({
    readSize: 32_000,
    secondChannel: async () => second,
    openToRead: async () => Buffer.alloc(0),
    close: async () => {},
    fstat: async () => ({ size: content.length, mtime }),
    read: vi.fn(async (_handle: Buffer, into: Buffer, position: number) =>
      content.subarray(position, position + 20_000).copy(into),
    ),
  }) as unknown as Sftp;

test.each([
  ['is as large as it was said to be', SIZE],
  ['has grown', SIZE + 100_000],
  ['has shrunk', SIZE - 100_000],
])('a file that %s arrives whole, over both channels', async (_, size) => {
  const content = randomBytes(size);
  const second = channelTo(content, 1);
  const read = await buffer(readRemoteFile(channelTo(content, 1, second), '/file', SIZE));
  expect(read.equals(content)).toBe(true);
  expect(second.read).toHaveBeenCalled();
});

test('a file that is replaced before the second channel opens it is not mixed with its successor', async () => {
  // Both files have the same size, so mtime alone tells them apart.
  const content = randomBytes(SIZE);
  const sftp = channelTo(content, 1, channelTo(randomBytes(SIZE), 2));
  expect((await buffer(readRemoteFile(sftp, '/file', SIZE))).equals(content)).toBe(true);
});
