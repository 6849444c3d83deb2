/*
 * Drives `useListing` with a fake server and checks the rows, the page number and the tokens when
 * replies fail, come late or belong to a folder that is no longer shown. Each row is named after
 * its credential, prefix and token, so "1:a/2" is the second page of "a/" under credential 1.
 * `start` waits for the first page, so every test begins with it in place.
 */
import { flushPromises } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { shallowRef } from 'vue';
import type { Listing, StorageRequests } from './api';
import type { StorageFolder } from './entries';
import { S3_STORE, SFTP_STORE, WEBDAV_STORE, type Store } from './stores';
import { useListing } from './useListing';

vi.mock('element-plus');

const pageOf = (name: string, nextToken?: string): Listing => ({
  entries: [{ name, isDir: false }],
  nextToken,
});

/**
 * A promise that the test settles by hand. `reply` must stand before `release` in the object:
 * building it runs the executor, which sets the variable that is read next.
 */
function held<Value>() {
  let release!: (value: Value) => void;
  return { reply: new Promise<Value>((resolve) => (release = resolve)), release };
}

/** Every folder has three pages, whose only entry says where it was read. */
async function start(store: Store) {
  // The first page is requested without a token and counts as "1"; page "3" returns no token and
  // so ends the list.
  const list = vi.fn<StorageRequests['list']>(async ({ credentialId, prefix }, token = '1') =>
    pageOf(`${credentialId}:${prefix}${token}`, token === '3' ? undefined : String(Number(token) + 1)),
  );
  const folder = shallowRef<StorageFolder>({ credentialId: 1, prefix: '' });
  const listing = useListing({ ...store, requests: { ...store.requests, list } }, () => folder.value);
  await flushPromises();
  const names = () => listing.entries.value.map(({ name }) => name);
  const next = () => listing.turnTo(listing.page.value + 1);
  return { list, folder, listing, names, next };
}

test('a page that fails to arrive leaves the rows and their number, and can be asked for again', async () => {
  const { list, listing, names, next } = await start(S3_STORE);
  list.mockRejectedValueOnce(new Error('超时'));
  await next();
  expect([listing.page.value, names()]).toEqual([1, ['1:1']]);

  // The failed read left the page at 1, so this asks for page 2 again with the same token.
  await next();
  await next();
  expect([listing.page.value, names(), listing.hasMore.value]).toEqual([3, ['1:3'], false]);
  // Going back must not store the token of page 2 a second time: three tokens are known by now,
  // and page 1 is not the last of them.
  await listing.turnTo(1);
  await next();
  expect([listing.page.value, names()]).toEqual([2, ['1:2']]);
});

test("a late page of one credential brings neither its rows nor its token to another's", async () => {
  const { list, folder, listing, names, next } = await start(S3_STORE);
  const late = held<Listing>();
  // Only the next call gets the held reply; the read for credential 2 is answered as usual.
  list.mockReturnValueOnce(late.reply);
  void next();
  folder.value = { credentialId: 2, prefix: '' };
  expect(names()).toEqual([]);
  await flushPromises();
  // Had "foreign" been stored, the next page of credential 2 would be requested with it and the
  // row would not read "2:2".
  late.release(pageOf('late', 'foreign'));
  await flushPromises();
  expect([listing.page.value, names()]).toEqual([1, ['2:1']]);

  await next();
  await next();
  expect(names()).toEqual(['2:3']);
});

test.each([
  ['S3', S3_STORE, [], []],
  ['SFTP', SFTP_STORE, ['1:1'], []],
  ['WebDAV', WEBDAV_STORE, ['1:1'], ['1:1']],
])('the rows of %s during and after a refresh that fails', async (_, store, during, after) => {
  const { list, listing, names } = await start(store);
  list.mockRejectedValueOnce(new Error('超时'));
  const refreshed = listing.refresh();
  // S3 pages on the server, so a refresh empties its table at once. The others keep their rows
  // while waiting, and SFTP drops them when the read fails.
  expect(names()).toEqual(during);
  await refreshed;
  expect([names(), listing.source.error.value]).toEqual([after, '超时']);
});

test('a slow change of one folder neither covers nor reloads another', async () => {
  const { folder, listing, names, next } = await start(S3_STORE);
  const creation = held<void>();
  const followed = listing.followChange(folder.value, creation.reply, true);
  expect(listing.source.loading.value).toBe(true);

  folder.value = { credentialId: 1, prefix: 'a/' };
  await flushPromises();
  await next();
  // Leaving the folder forgets its pending change, although the creation has not been answered
  // yet.
  expect(listing.source.loading.value).toBe(false);
  creation.release();
  await followed;
  // A reload would have gone back to the first page, "1:a/1".
  expect(names()).toEqual(['1:a/2']);
});
