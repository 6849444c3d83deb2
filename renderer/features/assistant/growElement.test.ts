/*
 * Grows an element from one HTML to another and checks that the result equals the second, and that
 * unchanged nodes survive.
 */
import { expect, test } from 'vitest';
import { growElement } from './growElement';

// Besides plain growth, the pairs cover text that is reinterpreted, a changed tag or attribute,
// removed blocks and an empty start.
test.each([
  ['<p>一</p>', '<p>一二</p>'],
  ['<p>一 *二</p>', '<p>一 <em>二</em></p>'],
  ['<p>一 <strong>二</strong> 三</p>', '<p>一 <strong>二</strong> 三<br>四</p>'],
  ['<p>一</p>', '<h2>一</h2>'],
  ['<ul><li>一</li><li>二</li></ul>', '<ul><li>一</li><li>二<ul><li>三</li></ul></li></ul>'],
  ['<ul><li>一</li><li>二</li></ul>', '<ul><li><p>一</p></li><li><p>二</p></li></ul>'],
  ['<p><a href="/a">一</a></p>', '<p><a href="/ab">一</a></p>'],
  ['<p>一</p><p>二</p>', '<p>一</p>'],
  ['', '<hr>'],
])('%s becomes %s', (before, after) => {
  const element = document.createElement('div');
  growElement(element, before);
  growElement(element, after);
  expect(element.innerHTML).toBe(after);
});

test('what stays the same is the same element', () => {
  const element = document.createElement('div');
  growElement(element, '<pre><code><span>ls</span>\n<span>d</span></code></pre>');
  const before = element.querySelector('span');
  growElement(element, '<pre><code><span>ls</span>\n<span>df</span>\n</code></pre>');
  // Compared by identity: equal HTML would also come from drawing everything anew, which is what
  // must not happen.
  expect(element.querySelector('span')).toBe(before);
  expect(element.textContent).toBe('ls\ndf\n');
});
