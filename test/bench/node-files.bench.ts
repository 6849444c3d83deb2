/*
 * Times the file page of a node with a text of nearly 1 MiB and with a folder of 50,000 entries.
 * Most of the limits on opening and typing are relative: a bare textarea with the same text is the
 * measure for the editor, and a bare request for the same folder is the measure for the list. The
 * steps depend on their order, since sorting and filtering work on the table that the last listing
 * left open. Times come from inside the page where an action can run there, and each figure is a
 * median of five rounds.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { good } from '../peers/fleet/routes';
import { ms } from './figure';
import { median } from './median';
import { soon, timeUntilShown } from './until-shown';

export const name = '节点文件';

const ENTRIES = 50_000;
const LINES = 50_000;
const SEARCH_DELAY = 300;
const ROUNDS = 5;

/**
 * The rounds run one after another, and the callback gets the round's number so that it can vary
 * its action.
 */
async function medianOf(measure: (round: number) => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) times.push(await measure(round));
  return Math.round(median(times));
}

/** Milliseconds from an action in the page until the next picture has been drawn. */
const timeUntilDrawn = (page: Page, action: string) =>
  soon(
    page.evaluate<number>(`(async () => {
      const began = performance.now();
      ${action};
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      return performance.now() - began;
    })()`),
  );

/**
 * Focusing happens before the clock starts. Each round leaves an x in the field, so five stay
 * behind.
 */
const keystroke = (page: Page, selector: string) =>
  medianOf(async () => {
    await page.locator(selector).focus();
    return timeUntilDrawn(page, `document.execCommand('insertText', false, 'x')`);
  });

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const node = await fleet.startNode(1);
  // Just under 1 MiB, where the line numbers are still drawn.
  const line = (_: unknown, index: number) => `line ${index}`.padEnd(index % 25 ? 20 : 19, '.');
  // 48,000 lines of 20 characters, 2000 of 19 and 49,999 newlines make 1,047,999 bytes, which is
  // 577 below 1 MiB.
  const text = Array.from({ length: LINES }, line).join('\n');
  writeFileSync(join(node.root, 'large.txt'), text);

  await timeUntilShown(page, '#/system/file', '.el-table__row', 'large.txt');
  let typing = 0;
  // Opens the file, types and throws the change away, so that each round finds the file unchanged.
  // The typing happens after the opening time has been taken. Its value is overwritten each round,
  // so the last round's median is the one reported.
  const opening = await medianOf(async () => {
    const time = await timeUntilShown(page, '[title="large.txt"]', '.editor .current', '1');
    typing = await keystroke(page, '.editor textarea');
    await app.button('取消').click();
    await app.button('确定').click();
    await app.dialog('large.txt').waitFor({ state: 'hidden' });
    return time;
  });
  // Puts the text on the window, where the action below finds it as a global. The null keeps
  // evaluate from trying to hand the whole window back.
  await page.evaluate((text) => Object.assign(window, { text }) && null, text);
  // Each round removes the field of the round before. The last one stays for the typing below and
  // is removed after it.
  const bareOpening = await medianOf(() =>
    timeUntilDrawn(
      page,
      `document.querySelector('#bare')?.remove();
       const field = Object.assign(document.createElement('textarea'), { id: 'bare', wrap: 'off', spellcheck: false, value: text });
       field.style = 'position: fixed; inset: 15% 10%; font: 12px/20px var(--mono)';
       document.body.append(field)`,
    ),
  );
  const bareTyping = await keystroke(page, '#bare');
  await page.evaluate(() => document.querySelector('#bare')!.remove());

  const entries = Array.from({ length: ENTRIES }, (_, index) => {
    // 7919 shares no factor with 50,000, so each number from 0 to 49,999 comes up exactly once,
    // but out of order: index 1 gives 7919 and index 7 gives 5433. The same holds for 104,729 and
    // the times, so sorting has real work to do and meets no ties in size or time.
    const shuffled = (index * 7919) % ENTRIES;
    const name = `订单-${shuffled}.log`;
    const modified = new Date(1.7e12 + ((index * 104_729) % ENTRIES) * 1000).toISOString();
    return {
      name,
      type: 'text',
      relativePath: `/${name}`,
      sizeBytes: shuffled,
      modified,
      permissions: '644',
      owner: 'root',
    };
  });
  node.answer('GET /file-list', () => good(entries));
  const bareListing = await medianOf(() =>
    timeUntilDrawn(page, `await api.transportHttp(1, { path: '/file-list?path=%2F' })`),
  );
  // The table must be gone before the folder is opened again, or its old rows would end the wait
  // at once.
  const listing = await medianOf(async () => {
    await page.evaluate(() => void (location.hash = '#/about'));
    await page.locator('.el-table').waitFor({ state: 'detached' });
    return timeUntilShown(page, '#/system/file', '.el-table__row', '订单');
  });

  // Even rounds click ascending and odd ones descending, so that each click changes the order.
  const sorting = (label: string) =>
    medianOf((round) =>
      timeUntilDrawn(
        page,
        `[...document.querySelectorAll('th')].find((cell) => cell.textContent === '${label}')
          .querySelector('.${round % 2 ? 'descending' : 'ascending'}').click()`,
      ),
    );
  // The elements are awaited in turn, so the sorts do not overlap.
  const [bySize, byTime, byName] = [await sorting('大小'), await sorting('修改时间'), await sorting('名称')];
  // The rounds search for -1 to -5, so each needs other rows than the one before. The action polls
  // until the first row fits.
  const filtering = await medianOf(async (round) => {
    const time = await timeUntilDrawn(
      page,
      `const box = document.querySelector('.search input');
       box.value = '-${round + 1}';
       box.dispatchEvent(new Event('input'));
       while (!document.querySelector('.el-table .name').textContent.includes(box.value))
         await new Promise((resolve) => setTimeout(resolve))`,
    );
    // The time includes the wait before the search begins. With 360 ms measured, 60 ms count.
    return time - SEARCH_DELAY;
  });

  await fleet.stop();
  await app.close();
  return {
    [`直接请求有 ${ENTRIES} 项的文件夹`]: ms(bareListing),
    打开该文件夹: ms(listing, { atMost: bareListing + 500 }),
    过滤: ms(filtering, { atMost: 100 }),
    按大小排序: ms(bySize, { atMost: 100 }),
    按时间排序: ms(byTime, { atMost: 100 }),
    按名称排序: ms(byName, { atMost: 600 }),
    '打开 1 MiB 的文本（上限为单纯文本框的两倍）': ms(opening, { atMost: 2 * bareOpening }),
    '在其中输入一个字（同上）': ms(typing, { atMost: 2 * bareTyping }),
  };
}
