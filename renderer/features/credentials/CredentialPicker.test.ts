import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus, { ElSelect } from 'element-plus';
import { expect, test, vi } from 'vitest';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import CredentialPicker from './CredentialPicker.vue';

const stored: Record<string, { id: number; name: string }[]> = {
  ssh: [{ id: 1, name: '主机' }],
  'ssh-terminal': [],
  'ssh-sftp': [{ id: 2, name: '文件' }],
};
const credentialSimpleList = vi.fn(async (type: string) => {
  if (!stored[type]) throw new Error('数据库已锁定');
  return stored[type];
});
stubApi({ credentialSimpleList });
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});

async function start(props: InstanceType<typeof CredentialPicker>['$props']) {
  const picker = mount(CredentialPicker, { props, global: { plugins: [ElementPlus] } });
  await flushPromises();
  return { picker, options: () => picker.findComponent(ElSelect).props('options') };
}

test('several types stand in groups, without the empty ones', async () => {
  const { picker, options } = await start({ type: ['ssh', 'ssh-terminal', 'ssh-sftp'], takeOnly: true });
  expect(options()).toEqual([
    { name: '通用SSH', options: stored.ssh },
    { name: '仅SFTP', options: stored['ssh-sftp'] },
  ]);
  expect(picker.emitted('update:modelValue')).toBeUndefined();
});

test('the only credential of a type is taken where the page wants it', async () => {
  const { picker, options } = await start({ type: 'ssh', takeOnly: true });
  expect(options()).toEqual(stored.ssh);
  expect(picker.emitted('update:modelValue')).toEqual([[1]]);
  await picker.setProps({ type: undefined });
  expect(options()).toEqual([]);
});

test('a list that cannot be read is empty, and says so unless the page wants it quiet', async () => {
  await start({ type: 's3', quiet: true });
  expect(error).not.toHaveBeenCalled();
  const { options } = await start({ type: 's3' });
  expect(options()).toEqual([]);
  expect(error).toHaveBeenCalledWith('数据库已锁定');
});
