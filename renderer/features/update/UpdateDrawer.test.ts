import { flushPromises, mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test, vi } from 'vitest';
import { appVersion } from '@/lib/version';
import { stubApi } from '@test/stub-api';
import UpdateDrawer from './UpdateDrawer.vue';

const versionCheck = vi.fn();
stubApi({ versionCheck });
vi.mock('vue-router', () => ({ useRouter: () => ({}) }));

const published = (version: string, build_date_formatted = '') => ({ version, build_date_formatted });

test('compares the published version, tells failures apart, and follows only the newest look-up', async () => {
  const drawer = mount(UpdateDrawer, {
    props: { modelValue: true },
    global: { plugins: [ElementPlus], stubs: { ElDrawer: { template: '<div><slot /></div>' } } },
  });
  const refresh = async () => {
    await drawer.setProps({ modelValue: false });
    await drawer.setProps({ modelValue: true });
    await flushPromises();
    return drawer.text();
  };

  versionCheck.mockImplementation(async (component) => {
    if (component === 'l2') throw new Error("Error invoking remote method 'version:check': Error: 缺少组件");
    return published(appVersion, '2026-12-20');
  });
  const current = await refresh();
  expect(current).toContain('当前已是最新版本。');
  expect(current).toContain('前往下载页');
  expect(current.match(/获取失败/g)).toHaveLength(1);
  expect(current).toContain(`${appVersion}（2026-12-20）`);

  // Only inequality counts: an older version is news as well.
  versionCheck.mockResolvedValue(published('3.7.0'));
  expect(await refresh()).toContain('检测到新版本，建议更新。');

  let answerLate = () => {};
  versionCheck.mockReturnValue(new Promise((resolve) => (answerLate = () => resolve(published('9.9.9')))));
  await refresh();
  versionCheck.mockRejectedValue(new Error("Error invoking remote method 'version:check': Error: 无法连接"));
  await refresh();
  answerLate();
  await flushPromises();
  const failed = drawer.text();
  expect(failed).toContain('获取最新版本失败：无法连接');
  expect(failed).not.toContain('前往下载页');
  expect(failed.match(/获取失败/g)).toHaveLength(5);
});
