/*
 * Mounts the editor's sections and works them as a user would, by their labels, then compares the
 * inputs with the form. The sections get no props: they and these tests share the form of
 * useContainerEditor, which show() fills before it mounts. Two concerns run through the cases:
 * loading a form must not alter it, and an edit must change no more than it is meant to.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils';
import ElementPlus, { ElSelect } from 'element-plus';
import { afterEach, expect, test } from 'vitest';
import { GB, MB, type ContainerEditorForm } from '../form';
import { extractFieldsFromEnv } from '../fromTemplate';
import { useContainerEditor } from '../useContainerEditor';
import EditorSections from './EditorSections.vue';

// The form outlives a test, so sections left mounted would go on reacting to the next one.
enableAutoUnmount(afterEach);
const { form, replaceForm } = useContainerEditor();

async function show(fields: Partial<ContainerEditorForm>) {
  // The copy keeps a test's own object out of the form. Without it, a comparison with what was
  // loaded could be one of an object with itself.
  replaceForm(structuredClone(fields));
  const sections = mount(EditorSections, { global: { plugins: [ElementPlus] } });
  // Whatever the inputs emit on being mounted has reached the form after this.
  await flushPromises();
  const labelled = (label: string) => `[aria-label="${label}"]`;
  const input = (label: string) => sections.find<HTMLInputElement>(`input${labelled(label)}`);
  return {
    input,
    section: (title: string) => sections.get(labelled(title)),
    async choose(label: string, option: string) {
      // The label sits on an element inside the select, so the component is found by what it
      // contains.
      const select = sections.findAllComponents(ElSelect).find((one) => one.find(labelled(label)).exists())!;
      const options = select.findAllComponents({ name: 'ElOption' });
      await options.find((one) => one.text() === option)!.trigger('click');
    },
  };
}

test('showing the sections changes nothing, whatever was loaded', async () => {
  // Values that the inputs could be tempted to correct: more CPUs than the bound of 32, memory
  // that is no whole number of MB, an unknown policy, a number with a leading zero, a choice that
  // is not among the options, and two paths under root mount.
  const loaded = {
    nanoCpus: 48.25e9,
    memory: 1536 * MB + 1,
    network: 'backend',
    restartPolicy: { name: 'odd', maximumRetryCount: 2 },
    ports: [{ containerPort: '5432', hostIp: '10.0.0.5', hostPort: '' }],
    rootMount: true,
    volumes: ['/a', '/b'],
    ...extractFieldsFromEnv(
      [
        { key: 'WORKERS', value: '04' },
        { key: 'PEM', value: 'two\nlines' },
      ],
      [
        { key: 'WORKERS', type: 'number' },
        { key: 'EMPTY', type: 'number' },
        { key: 'LEVEL', type: 'select', options: ['low'] },
      ],
    ),
  };
  const { input, section } = await show(loaded);
  expect(form).toMatchObject(loaded);
  expect(input('CPU').element.value).toBe('48.25');
  // A value with line breaks needs a textarea, since a one-line input would drop them.
  expect(section('环境变量').get('textarea').element.value).toBe('two\nlines');
});

test('a limit takes its bounds when it is edited, and the other stays as loaded', async () => {
  const { input, choose } = await show({ nanoCpus: 48e9, memory: 1536 * MB });
  expect(input('内存').element.value).toBe('1536');
  await choose('内存单位', 'GB');
  // Another unit changes the display alone: 1536 MB reads as 1.5 GB, and the bytes stay the same.
  expect([input('内存').element.value, form.memory]).toEqual(['1.5', 1536 * MB]);

  await input('内存').setValue('3');
  // Editing the memory leaves the 48 CPUs alone, although they are above the bound.
  expect(form).toMatchObject({ nanoCpus: 48e9, memory: 3 * GB });
  await input('CPU').setValue('40');
  // Once edited, the CPU limit is held to its bound, so 40 becomes 32. An emptied input becomes 0.
  expect([input('CPU').element.value, form.nanoCpus]).toEqual(['32.0', 32e9]);
  await input('CPU').setValue('');
  expect([input('CPU').element.value, form.nanoCpus]).toEqual(['0.0', 0]);
});

test('custom limits that equal a preset select it, but not while the number is being typed', async () => {
  const { input, choose, section } = await show({});
  await choose('资源预设', '自定义');
  await input('CPU').setValue('2');
  // Set by hand because setValue would also trigger "change", and the test has to look between the
  // two events.
  input('内存').element.value = '1';
  await input('内存').trigger('input');
  expect(input('内存').exists()).toBe(true);
  await input('内存').trigger('change');
  expect(input('内存').exists()).toBe(false);
  expect(section('资源限制').text()).toContain('中（2 核 / 1 GB）');

  await choose('资源预设', '低（1 核 / 512 MB）');
  expect(form).toMatchObject({ nanoCpus: 1e9, memory: 512 * MB });
});

test('a pasted key keeps its line breaks', async () => {
  const { input, section } = await show({ env: [{ key: 'KEY', value: 'old' }] });
  // With the old value selected, the pasted text replaces it instead of joining it.
  input('变量值').element.select();
  await input('变量值').trigger('paste', { clipboardData: { getData: () => 'BEGIN\r\nabc\r\nEND\r\n' } });
  expect(form.env[0]!.value).toBe('BEGIN\nabc\nEND\n');
  expect(section('环境变量').get('textarea').element.value).toBe(form.env[0]!.value);
});

test('a port keeps its own address until an access is picked, and is not called public before', async () => {
  const { choose, section } = await show({
    ports: [{ containerPort: '80', hostIp: '10.0.0.5', hostPort: '81' }],
  });
  expect(section('端口映射').text()).toMatch(/公网访问.*10\.0\.0\.5/);
  expect(section('端口映射').text()).not.toContain('不受防火墙限制');
  await choose('访问方式', '公网访问');
  expect(section('端口映射').text()).toContain('不受防火墙限制');
  // Picking an access replaces the address and nothing else.
  expect(form.ports).toEqual([{ containerPort: '80', hostIp: '0.0.0.0', hostPort: '81' }]);
});

// An empty path is not marked, although it is not mounted either: its row is just not filled in
// yet.
test.each([
  ['、data', true],
  [' /data ', false],
  ['', false],
])('the path %j is marked as not mounted: %s', async (volume, marked) => {
  const { section } = await show({ volumes: [volume] });
  expect(section('卷挂载').text().includes('不会挂载')).toBe(marked);
});

// Switching root mount on keeps the first path, or gives one blank row if there was none.
test.each([
  [['/a', '/b'], ['/a']],
  [[], ['']],
])('root mount turns the paths %j into %j', async (volumes, kept) => {
  const { input, section } = await show({ volumes });
  await input('根挂载模式').trigger('click');
  await flushPromises();
  expect(form.volumes).toEqual(kept);
  expect(section('卷挂载').text()).not.toContain('+ 添加');
});
