/*
 * Mounts the credential page on a stubbed bridge and checks its search, paging, failed loads and
 * switch. Each test sets what credentialList answers before it calls start(), because the first
 * load happens there. Between tests those answers are reset, and the body to which the page was
 * attached is emptied.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CredentialSummary } from '@bridge/credential';
import { stubApi } from '@test/stub-api';
import CredentialPage from './CredentialPage.vue';

vi.mock('vue-router', () => ({ useRoute: () => ({ query: {} }), useRouter: vi.fn() }));

const credential = (id: number, name: string, type: string): CredentialSummary => ({
  id,
  name,
  type,
  enabled: 1,
  createdAt: '',
  updatedAt: '',
});
/**
 * Together with the two entries that the search test adds there are 43, so at 20 rows a page the
 * third one begins with number 41.
 */
const many = Array.from({ length: 41 }, (_, index) => credential(index + 1, `主机 ${index + 1}`, 'ssh'));

const credentialList = vi.fn<() => Promise<CredentialSummary[]>>();
const credentialUpdate = vi.fn();
stubApi({ credentialList, credentialUpdate });
beforeEach(() => credentialList.mockReset());
afterEach(() => void (document.body.innerHTML = ''));

async function start() {
  const page = mount(CredentialPage, {
    global: { plugins: [ElementPlus], stubs: { DataProtectionBar: true } },
    attachTo: document.body,
  });
  // Lets the load that mounting started settle, so that its rows or its error are rendered before
  // a test looks.
  await flushPromises();
  const rows = () => page.findAll('tbody tr').map((row) => row.find('td').text());
  const search = (text: string) => page.find('.search input').setValue(text);
  return { page, rows, search };
}

test('the search looks at names and types, and begins at the first page', async () => {
  credentialList.mockResolvedValue([
    ...many,
    credential(50, 'My ssh', 's3'),
    credential(51, '雨', 'rainyun-key'),
  ]);
  const { page, rows, search } = await start();
  await page.findAll('.el-pager li')[2]!.trigger('click');
  expect(rows()).toEqual(['主机 41', 'My ssh', '雨']);
  await search(' SSH ');
  // Seeing the first entry here, after the third page was open, shows that a search goes back to
  // the first page.
  expect(rows()[0]).toBe('主机 1');
  // Types are searched as they are stored: the row matches "rain" through rainyun-key, but no
  // Chinese name of that type.
  await search('雨云');
  expect(rows()).toEqual([]);
  await search('rain');
  expect(rows()).toEqual(['雨']);
  expect(page.find('.el-pager').exists()).toBe(false);
});

test('a list that cannot be read says why; a failed reload keeps the rows', async () => {
  credentialList.mockRejectedValueOnce(new Error('数据库已锁定'));
  const { page, rows } = await start();
  const failed = page.find('.failed');
  expect(failed.text()).toContain('数据库已锁定');
  credentialList.mockResolvedValueOnce([credential(1, '主机', 'ssh')]);
  await failed.find('button').trigger('click');
  await flushPromises();
  // The reload fails after a good load, so the row that is already there has to stay.
  credentialList.mockRejectedValueOnce(new Error('数据库已锁定'));
  await page.find('.bar button').trigger('click');
  await flushPromises();
  expect(rows()).toEqual(['主机']);
});

test('a switch that is refused stays where it was', async () => {
  credentialList.mockResolvedValue([credential(1, '主机', 'ssh')]);
  credentialUpdate.mockRejectedValue(new Error('未找到指定 id 的记录'));
  const { page } = await start();
  await page.find('.el-switch').trigger('click');
  await flushPromises();
  expect(credentialUpdate).toHaveBeenCalledWith({ id: 1, enabled: false });
  expect(page.find('.el-switch').classes()).toContain('is-checked');
  expect(document.body.textContent).toContain('未找到指定 id 的记录');
  // One call means that the refused update did not load the list again.
  expect(credentialList).toHaveBeenCalledOnce();
});
