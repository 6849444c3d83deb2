/*
 * Checks that drawing a growing text in steps gives the same HTML as drawing it at once, that
 * finished blocks are reused, and that HTML, links, pictures and code come out as intended.
 */
import { expect, test } from 'vitest';
import { growingMarkdown } from './markdown';

/**
 * A new drawer for every call, so the result owes nothing to an earlier text and can serve as the
 * measure.
 */
const html = (text: string) => growingMarkdown()(text).flat().join('');

/**
 * Many of its lines change the meaning of what stands before them: `===` turns a paragraph into a
 * heading, and an indented line after a blank one continues a list item.
 */
const ANSWER = `先看日志：
**注意：**不要重启。
***
| 端口 | 用途 |
|---|---|
| 80 | HTTP |
1. 备份

   \`\`\`bash
   tar cz /etc # 备份

   echo "完成"
   \`\`\`
2. 更新

2 步以后
===
- a
- b

  c
* d
> 引用
续行

    缩进的代码

    第二段
\`\`\`json
{ "a": [1,

\`\`\`
[见文档][1] 和 https://a.cn/x，然后
#标签
甲|乙
-|-不成表
# 标题
+ x
`;

test('a text that arrives character by character ends as it would have been drawn at once', () => {
  // The variants add Windows line breaks, and a reference at the end that gives the earlier `[1]`
  // its address.
  for (const text of [ANSWER, ANSWER.replaceAll('\n', '\r\n'), `${ANSWER}\n[1]: https://docs.cn\n\n完`]) {
    const draw = growingMarkdown();
    for (let end = 1; end < text.length; end++)
      expect(draw(text.slice(0, end)).flat().join('')).toBe(html(text.slice(0, end)));
  }
});

test('what is finished is not drawn again, and another text starts afresh', () => {
  const draw = growingMarkdown();
  const text = Array.from({ length: 50 }, (_, index) => `第 ${index} 段`).join('\n\n');
  const before = draw(text);
  const after = draw(`${text}，完`);
  // Of the 50 paragraphs 48 are settled, which makes two full stretches of 20; the third holds the
  // other 8 and the two still open.
  expect(after).toHaveLength(3);
  // The same array, not just an equal one, so a view can skip it.
  expect(after[0]).toBe(before[0]);
  expect(after[1]).toBe(before[1]);
  expect(after.at(-1)!.at(-1)).toBe('<p>第 49 段，完</p>\n');
  expect(draw('别的')).toEqual([['<p>别的</p>\n']]);
});

test.each([
  ['<img src=x onerror=alert(1)><b>粗</b>', '&lt;img src=x onerror=alert(1)&gt;&lt;b&gt;粗&lt;/b&gt;'],
  ['[a](javascript:alert(1))', '[a](javascript:alert(1))'],
  ['![图](//host/x.png) ![](https://a.cn/x.png)', '图 https://a.cn/x.png'],
  ['![点](data:image/gif;base64,R0lG)', '<img src="data:image/gif;base64,R0lG" alt="点">'],
  ['一\n二', '一<br>\n二'],
  ['运行 install.sh，联系 root@a.cn', '运行 install.sh，联系 root@a.cn'],
  ['**重要：**请看', '<strong>重要：</strong>请看'],
])('%s', (text, drawn) => expect(html(text)).toBe(`<p>${drawn}</p>\n`));

test.each([
  ['```bash\necho "<b>"\n```', /hljs-built_in">echo<.*&lt;b&gt;/],
  ['```<img\n<b>\n```', /^<pre class="hljs"><code>&lt;b&gt;\n<\/code><\/pre>$/],
  ['    <b>', /^<pre class="hljs"><code>&lt;b&gt;\n<\/code><\/pre>$/],
])('code: %s', (text, drawn) => expect(html(text).trim()).toMatch(drawn));
