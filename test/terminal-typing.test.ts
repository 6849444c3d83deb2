import { readFileSync } from 'node:fs';
import type { Protocol } from 'devtools-protocol';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { closeWindow } from './controls';
import { startSshd } from './peers/sshd';
import { addSshCredential, openTerminalWindow } from './terminal-window';

type Step =
  | ['Input.imeSetComposition', Protocol.Input.ImeSetCompositionRequest]
  | ['Input.insertText', Protocol.Input.InsertTextRequest]
  | ['Input.dispatchKeyEvent', Protocol.Input.DispatchKeyEventRequest];

const ALT = 1;
const CTRL = 2;

const compose = (text: string): Step => [
  'Input.imeSetComposition',
  { text, selectionStart: text.length, selectionEnd: text.length },
];
/** Ends a composition with its text, or brings a text for which there was none. */
const commit = (text: string): Step => ['Input.insertText', { text }];
const sign = (text: string): Step => ['Input.dispatchKeyEvent', { type: 'char', text }];
const press = (key: string, code: number, text?: string, modifiers?: number): Step => [
  'Input.dispatchKeyEvent',
  { type: 'keyDown', key, windowsVirtualKeyCode: code, text, modifiers },
];
/** The key's name on a Mac is its own. */
const takenKey = (key = 'Process') => press(key, 229);
const comma = press(',', 188, '，');
/** A key that stays down; on a Mac, no character follows a letter's. */
const hold = (key: string, code: number, text?: string): Step => [
  'Input.dispatchKeyEvent',
  { type: text ? 'keyDown' : 'rawKeyDown', key, windowsVirtualKeyCode: code, text, autoRepeat: true },
];

/** What a system's input methods and keyboards send, and what is then typed. */
const SEQUENCES: Record<string, Record<string, Step[]>> = {
  'Linux x86_64': {
    'l -A': [press('l', 76, 'l'), press(' ', 32, ' '), press('-', 189, '-'), press('A', 65, 'A')],
    // fcitx: a sign ends the word before it.
    '你好，世界。': [
      ...[takenKey(), compose('你好'), takenKey(), commit('你好'), sign('，')],
      ...[takenKey(), compose('世界'), takenKey(), commit('世界'), sign('。')],
    ],
    '，《': [comma, press('<', 188, '《')],
    // A syllable that the next one ends.
    한글: [takenKey(), compose('한'), takenKey(), commit('한'), compose('글'), takenKey(), commit('글')],
    // A key that ends the word and then does its own.
    '한\x1b[D': [takenKey(), compose('한'), takenKey(), commit('한'), press('ArrowLeft', 37)],
    // ibus: the composition is dropped, and its text comes by itself.
    '한 ': [takenKey(), compose('한'), takenKey(), compose(''), commit('한'), press(' ', 32, ' ')],
    '取消,': [commit('取消'), takenKey(), compose('ni'), takenKey(), compose(''), press(',', 188, ',')],
    // Ctrl+U takes the line back, not the word that is only begun.
    你: [press('x', 88, 'x'), takenKey(), compose('ni'), press('u', 85, '', CTRL), takenKey(), commit('你')],
    // Ctrl+[ is Escape.
    '\x1b你': [takenKey(), compose('ni'), press('[', 219, '', CTRL), takenKey(), commit('你')],
    'é@': [press('Dead', 222), press('é', 69, 'é'), press('AltGraph', 225), press('@', 81, '@')],
    '\x1bb': [press('b', 66, 'b', ALT)],
  },
  Win32: {
    '你好，。': [takenKey(), compose('你好'), takenKey(), commit('你好，'), takenKey(), commit('。')],
    'é@': [
      ...[press('Dead', 221), press('é', 69, 'é')],
      ...[press('AltGraph', 18, '', CTRL | ALT), press('@', 81, '@', CTRL | ALT)],
    ],
    '😀': [commit('😀')],
  },
  MacIntel: {
    '你好，。': [takenKey('n'), compose('你好'), takenKey(','), commit('你好，'), press('.', 190, '。')],
    'é@': [press('Dead', 69, '', ALT), compose('´'), takenKey('e'), commit('é'), press('@', 76, '@', ALT)],
    'jjj。。': [
      press('j', 74, 'j'),
      hold('j', 74),
      hold('j', 74),
      press('.', 190, '。'),
      hold('.', 190, '。'),
    ],
    '😀': [commit('😀')],
  },
};

let app: App;
let sshd: Awaited<ReturnType<typeof startSshd>>;
beforeAll(async () => {
  [app, sshd] = await Promise.all([openApp(), startSshd()]);
  await addSshCredential(app, '甲', sshd.config);
});
afterAll(async () => {
  await app.close();
  await sshd.stop();
});

test.each(Object.entries(SEQUENCES))('text arrives as it was typed on %s', async (platform, sequences) => {
  const terminal = await openTerminalWindow(app);
  const { page } = terminal;
  await page.evaluate((value) => Object.defineProperty(navigator, 'platform', { value }), platform);
  await terminal.connect('甲');
  const devtools = await page.context().newCDPSession(page);
  const file = `${app.profile}/typed`;
  const typed: string[] = [];
  for (const steps of Object.values(sequences)) {
    await terminal.run(`echo "ready ${typed.length}"; cat > ${file}; echo "saved ${typed.length}"`);
    // Until then the shell takes the keys its own way, without line ends.
    await terminal.showsLine(new RegExp(`^ready ${typed.length}`));
    // An input method does not wait for the page.
    await Promise.all(steps.map(([method, values]) => devtools.send(method, values as never)));
    await page.keyboard.press('Enter');
    await page.keyboard.press('Control+d');
    await terminal.showsLine(new RegExp(`^saved ${typed.length}`));
    typed.push(readFileSync(file, 'utf8'));
  }
  await closeWindow(page);
  expect(typed).toEqual(Object.keys(sequences).map((text) => `${text}\n`));
});
