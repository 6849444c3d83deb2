import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import StorageList from './StorageList.vue';
import { SFTP_STORE } from './stores';
import { useListing } from './useListing';

test('a folder that is read again in the background stays on its page', async () => {
  const entries = Array.from({ length: 60 }, (_, index) => ({ name: `${index}.txt`, isDir: false }));
  const list = async () => ({ entries: [...entries] });
  const store = { ...SFTP_STORE, requests: { ...SFTP_STORE.requests, list } };
  const listing = useListing(store, () => ({ credentialId: 1, prefix: '' }));
  const table = mount(StorageList, {
    props: { store, listing, keyword: '' },
    global: { plugins: [ElementPlus] },
  });
  await flushPromises();
  const page = () => table.get('.el-pager .is-active').text();

  await table.get('.btn-next').trigger('click');
  await listing.source.loadQuietly();
  await flushPromises();
  expect(page()).toBe('2');

  await listing.refresh();
  await flushPromises();
  expect(page()).toBe('1');
});
