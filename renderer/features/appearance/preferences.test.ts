/*
 * Checks that the store's settings outlast a run by way of localStorage, and that at most one
 * object URL stays held. The image reads and the object URLs are replaced here, so each test
 * decides when and how a read ends, and `held` shows which URLs were not given back.
 */
import { createPinia } from 'pinia';
import { beforeEach, expect, test } from 'vitest';
import { nextTick } from 'vue';
import { stubApi } from '@test/stub-api';
import { usePreferencesStore } from './preferences';

const reads: { resolve: (image: Uint8Array | null) => void; reject: (reason: Error) => void }[] = [];
stubApi({
  backgroundRead: () => new Promise((resolve, reject) => reads.push({ resolve, reject })),
});

const held = new Set<string>();
let made = 0;
URL.createObjectURL = () => {
  const url = `blob:${++made}`;
  held.add(url);
  return url;
};
URL.revokeObjectURL = (url) => void held.delete(url);

/**
 * A new Pinia makes the store's setup run again, which reads localStorage as a fresh run would.
 */
const start = () => usePreferencesStore(createPinia());

beforeEach(() => localStorage.clear());

test('outlasts the run, and forgets what makes no sense', async () => {
  const first = start();
  first.bgMode = 'static';
  first.overlayOpacity = 30;
  // The store's watcher writes only in the next flush, so starting again without the wait would
  // find nothing stored.
  await nextTick();
  expect(start()).toMatchObject({ bgMode: 'static', overlayOpacity: 30 });

  for (const stored of ['{', 'null', '{"bgMode":"film","overlayOpacity":"much"}']) {
    localStorage.setItem('appearance', stored);
    expect(start(), stored).toMatchObject({ bgMode: 'dynamic', overlayOpacity: 50 });
  }
});

test('holds one image at most: the newest, and none once the custom mode has ended', async () => {
  const preferences = start();
  // `loadBackground` asks for its read before it first waits, so the last of the reads belongs to
  // this load.
  const load = () => ({ loaded: preferences.loadBackground(), read: reads.at(-1)! });
  const image = new Uint8Array([1]);

  // The older load finds `newest` at 2 while its own number is 1, and returns before it makes a
  // URL.
  const [slow, quick] = [load(), load()];
  quick.read.resolve(image);
  slow.read.resolve(image);
  await Promise.all([slow.loaded, quick.loaded]);
  expect([...held]).toEqual([preferences.backgroundUrl]);

  const again = load();
  again.read.reject(new Error('读取失败'));
  await again.loaded;
  expect([preferences.backgroundUrl, held.size]).toEqual(['', 0]);

  const left = load();
  // Nothing is loaded at this point, but the call still outdates the pending read, whose image
  // would otherwise appear after the end.
  preferences.revokeBackground();
  left.read.resolve(image);
  await left.loaded;
  expect([preferences.backgroundUrl, held.size]).toEqual(['', 0]);
});
