import { mount } from '@vue/test-utils';
import ElementPlus from 'element-plus';
import { expect, test, vi } from 'vitest';
import { daysLeft, isExpiringSoon } from './api';
import DomainTags from './DomainTags.vue';
import { missingNames } from './missingNames';

test.each([
  ['["a.test","*.a.test"]', ['a.test', '*.a.test']],
  ['[]', []],
  ['a.test', []],
  ['"a.test"', []],
  [null, []],
])('the domains %j are shown as %j', (domains, names) => {
  const tags = mount(DomainTags, {
    props: { domains: domains as string },
    global: { plugins: [ElementPlus] },
  });
  expect(tags.findAll('.el-tag').map((tag) => tag.text())).toEqual(names);
  expect(tags.text() === '-').toBe(!names.length);
});

test.each([
  ['2027-01-30T12:00:00Z', true],
  ['2027-01-31T00:00:00Z', false],
  ['2026-12-01T00:00:00Z', true],
  [undefined, false],
])('on the first of January, an end of %s is soon: %s', (notAfter, soon) => {
  vi.setSystemTime('2027-01-01T00:00:00Z');
  expect(isExpiringSoon(notAfter)).toBe(soon);
});

test.each([
  ['2027-01-31T03:00:00Z', 31],
  ['2026-12-29T00:00:00Z', -3],
  ['2026-12-31T12:00:00Z', 0],
  ['never', 0],
  [undefined, 0],
])('on the first of January, an end of %s leaves %d days', (notAfter, days) => {
  vi.setSystemTime('2027-01-01T00:00:00Z');
  expect(daysLeft(notAfter)).toBe(days);
});

test.each([
  [['shop.test', 'www.shop.test'], ['shop.test'], ['www.shop.test']],
  [['shop.test', 'WWW.shop.test', 'a.b.shop.test'], ['*.Shop.test'], ['shop.test', 'a.b.shop.test']],
  [['*.shop.test'], ['*.shop.test'], []],
  [['10.0.0.1', '10.0.0.2', '2001:DB8::1'], ['10.0.0.1', '2001:db8:0:0:0:0:0:1'], ['10.0.0.2']],
])('of the domains %j, a certificate for %j lacks %j', (domains, certified, missing) => {
  expect(missingNames(domains, certified)).toEqual(missing);
});
