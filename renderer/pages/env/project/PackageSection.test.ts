/*
 * Checks that a package list which draws only the rows near its scroll position recovers when its
 * data shrinks.
 */
import { mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test } from 'vitest';
import { nextTick, ref } from 'vue';
import PackageSection from './PackageSection.vue';

const packages = (length: number) => ({
  packages: Array.from({ length }, (_, index) => ({ name: `package-${index}`, version: '1' })),
});

test('a scrolled list that becomes short shows its packages', async () => {
  const data = ref(packages(100));
  const section = mount(PackageSection, {
    props: { env: {}, paths: {}, title: '依赖', project: { data, firstError: ref('') } } as never,
    global: { plugins: [ElementPlus] },
  });
  const rows = section.get('.packages .rows');
  // Nothing has a height here, so that an ordinary assignment would scroll nowhere.
  Object.defineProperty(rows.element, 'scrollTop', { value: 3000, writable: true });
  // The event makes the list take up the new position; package-83 then proves that it really
  // moved.
  await rows.trigger('scroll');
  expect(section.text()).toContain('package-83');
  // Three rows end far above 3000, so keeping the old position would show none.
  data.value = packages(3);
  await nextTick();
  expect(section.text()).toContain('package-0');
});
