/*
 * Mounts the dialog on a stubbed bridge and checks what it shows for a stored setting, how it
 * saves, and how it follows searches made in the conversation. Each test goes through `open`,
 * which sets the answers of the bridge before mounting, because the dialog asks for them as it
 * opens. The stub keeps the dialog's listener in `endTool`, through which a test plays the end of
 * a tool call.
 */
import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus, { ElSwitch } from 'element-plus';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AiToolEndEvent } from '@bridge/ai';
import { stubApi } from '@test/stub-api';
import WebSearchSettingDialog from './WebSearchSettingDialog.vue';

const bridge = {
  webSearchGetConfig: vi.fn(),
  webSearchSetConfig: vi.fn(),
  webSearchGetStatus: vi.fn(),
  credentialSimpleList: vi.fn(),
};
let endTool: (event: AiToolEndEvent) => void = () => {};
const stopListening = vi.fn();
stubApi({
  ...bridge,
  aiChatOnToolEnd: (listener) => {
    endTool = listener;
    return stopListening;
  },
});

let dialog: ReturnType<typeof mount<typeof WebSearchSettingDialog>>;
/**
 * Read from the whole document and not from the wrapper, since the dialog's content may be drawn
 * elsewhere in the body. This is also why each test has to unmount its dialog.
 */
const shown = () => document.body.textContent;
const button = (label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('.el-dialog__footer button')].find(
    ({ textContent }) => textContent.trim() === label,
  )!;
/**
 * Credentials are given by their ids alone, as the tests depend on nothing else about them.
 */
async function open(stored: object, credentials: number[]) {
  bridge.webSearchGetConfig.mockResolvedValue(stored);
  bridge.credentialSimpleList.mockResolvedValue(credentials.map((id) => ({ id, name: '搜索' })));
  dialog = mount(WebSearchSettingDialog, {
    props: { modelValue: true },
    global: { plugins: [ElementPlus] },
    attachTo: document.body,
  });
  await flushPromises();
}

// Clearing the mocks forgets their calls but keeps their answers, so the status that one test sets
// is put back to null here.
beforeEach(() => bridge.webSearchGetStatus.mockResolvedValue(null));
afterEach(() => {
  dialog.unmount();
  vi.clearAllMocks();
});

// After the name come the stored setting, the ids of the credentials that exist, a part of the
// expected notice, whether the switch is on, and whether saving is possible. Credential 7 is not
// among 3 and 5, for example, so the switch opens off under a notice, and that state can be saved.
test.each([
  ['a credential that is gone', { enabled: true, credentialId: 7 }, [3, 5], '已失效', false, true],
  ['no credential at all', { enabled: true, credentialId: 0 }, [], '已失效', false, true],
  ['none chosen yet', { enabled: true, credentialId: 0 }, [3], undefined, true, false],
  ['switched off', { enabled: false, credentialId: 0 }, [3], '联网搜索未开启', false, true],
  ['in order', { enabled: true, credentialId: 3 }, [3], undefined, true, true],
])('opens with %s', async (_, stored, credentials, notice, isOn, canSave) => {
  await open(stored, credentials);
  const title = document.querySelector('.el-alert__title')?.textContent;
  if (notice) expect(title).toContain(notice);
  else expect(title).toBeUndefined();
  expect(dialog.findComponent(ElSwitch).props('modelValue')).toBe(isOn);
  expect(button('保存').disabled).toBe(!canSave);
});

test('switching off drops the credential, and nothing closes the dialog before it is saved', async () => {
  await open({ enabled: true, credentialId: 3 }, [3]);
  dialog.findComponent(ElSwitch).vm.$emit('update:modelValue', false);
  await flushPromises();
  let save: () => void = () => {};
  // This save stays pending until the test calls `save`, which leaves time to press the cancel
  // button in between.
  bridge.webSearchSetConfig.mockReturnValueOnce(new Promise<void>((resolve) => (save = resolve)));
  button('保存').click();
  await flushPromises();
  expect(bridge.webSearchSetConfig).toHaveBeenCalledWith({ enabled: false, credentialId: 0 });
  button('取消').click();
  // Not a single event so far: neither cancelling during the save nor the pending save itself has
  // closed the dialog.
  expect(dialog.emitted('update:modelValue')).toBeUndefined();
  save();
  await flushPromises();
  expect(dialog.emitted('update:modelValue')).toEqual([[false]]);
});

test('a search in the conversation shows how it ended', async () => {
  await open({ enabled: true, credentialId: 3 }, [3]);
  // Set only after opening, so the text can appear only if the dialog asks for the status again.
  bridge.webSearchGetStatus.mockResolvedValue({ status: 'failed', time: '昨天', error: '额度已用完' });
  // The end of another tool must not bring up the status, although a failed search is already
  // there to be read.
  endTool({ name: 'get_skill' } as AiToolEndEvent);
  await flushPromises();
  expect(shown()).not.toContain('最近一次调用');
  endTool({ name: 'web_search' } as AiToolEndEvent);
  await flushPromises();
  expect(shown()).toMatch(/最近一次调用\s*昨天\s*失败\s*额度已用完/);
  dialog.unmount();
  expect(stopListening).toHaveBeenCalledOnce();
});
