/*
 * Runs a sample application on the layer and checks from outside that it behaves as under
 * Electron: the bridge between page and main process, windows, keys, menus, dialogs and quitting.
 * Functions given to `sample.run` work in the main process, and code texts given to `callPage`
 * work in the page. Most tests share one sample and run in order, so listeners and page handlers
 * that one test sets are still there for the next. Tests that end the application start a sample
 * of their own.
 */
import { once } from 'node:events';
import { existsSync, writeFileSync } from 'node:fs';
import type { AddressInfo, Server } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { buildLayer, startSample, type Sample } from './testing/startSample';

let sample: Sample;

beforeAll(async () => {
  // The layer has to be built before the sample starts, or the sample would run on an older build
  // or none.
  buildLayer();
  sample = await startSample();
});
// The sample is undefined when the build or the start has failed, and then there is nothing to
// stop.
afterAll(() => sample?.stop());

/** What the main process has collected under a name since `record` was called for it. */
const recorded = (name: string) =>
  sample.run((_electron, key) => Reflect.get(globalThis, key) as unknown[], name);
/**
 * The code travels as text, so it sees the page's globals but no variable of this file; values
 * have to be written into it.
 */
const callPage = <Result>(code: string) => sample.page.evaluate<Result>(code);

describe('the bridge', () => {
  test('copies values as Electron does', async () => {
    // Backslashes are doubled so that the escapes are read in the page and not here. The long text
    // has 30,000 characters and begins each round with a byte order mark, which a decoder may
    // swallow; the half surrogates cannot be expressed in UTF-8. `described` turns values into
    // nested lists of texts, because plain JSON would lose undefined, turn NaN into null and
    // refuse a bigint. The subarray must arrive as 2 and 3, without the byte in front of it.
    const difference = await callPage(`(async () => {
      const sent = {
        long: '\\uFEFF中文'.repeat(1e4), half: '\\uD83D'.repeat(2e4),
        text: '中文\\0', number: -0.5, none: null, missing: undefined, list: [undefined, NaN, 2n ** 70n],
        date: new Date(5), map: new Map([['a', new Set([new Date(6)])]]),
        bytes: new Uint8Array([1, 2, 3]).subarray(1), floats: new Float64Array([0.1]), buffer: new ArrayBuffer(3),
      };
      const received = await api.invoke('echo', sent);
      const described = (value) =>
        value instanceof Map || value instanceof Set ? [value.constructor.name, [...value].map(described)]
        : ArrayBuffer.isView(value) ? [value.constructor.name, ...value]
        : value instanceof ArrayBuffer ? ['ArrayBuffer', value.byteLength]
        : value instanceof Date ? ['Date', +value]
        : Array.isArray(value) ? value.map(described)
        : value && typeof value === 'object' ? Object.entries(value).map(([key, item]) => [key, described(item)])
        : String(value);
      return [described(sent), described(received)].map((text) => JSON.stringify(text));
    })()`);
    const [sent, received] = difference as [string, string];
    expect(received).toBe(sent);
  });

  // One handler that throws and one channel without a handler: both reach the page as a rejected
  // promise with the same prefix.
  test.each([
    ["api.invoke('fail')", "Error invoking remote method 'fail': Error: 没有权限"],
    [
      "api.invoke('nobody')",
      "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'",
    ],
  ])('%s is refused in the words of Electron', async (call, message) => {
    expect(await callPage(`${call}.catch((error) => error.message)`)).toBe(message);
  });

  // Structured cloning refuses a proxy, whether it is the value itself or lies deeper within.
  test.each([
    ['an argument', "api.invoke('echo', proxy)"],
    ['a member of an argument', "api.invoke('echo', { list: [proxy] })"],
    ["a listener's result", 'api.call(() => proxy)'],
    ["a listener's promised result", 'await api.call(async () => proxy)'],
  ])('throws on a proxy as %s', async (_place, call) => {
    // The calls to `invoke` are not awaited, so the catch sees them only if they throw at once; a
    // promise rejected later would leave the outcome undefined. Only the promised result is
    // awaited.
    const outcome = await callPage(`(async () => {
      const proxy = new Proxy({}, {});
      try {
        ${call};
      } catch (error) {
        return error.message;
      }
    })()`);
    expect(outcome).toBe('An object could not be cloned.');
  });

  test('carries a member named __proto__ as data, in both directions', async () => {
    // JSON.parse makes `__proto__` an ordinary own member, while a plain assignment on the
    // receiving side would replace the prototype instead. 1e999 is too large for a number and
    // becomes Infinity, which JSON cannot write, so the value needs more than a plain JSON text on
    // its way.
    const json = '{"__proto__":{"polluted":1e999},"constructor":{"prototype":{"polluted":1e999}}}';
    const inPage = await callPage(`api.invoke('echo', JSON.parse('${json}')).then((received) => [
      'polluted' in {},
      String(Object.getOwnPropertyDescriptor(received, '__proto__')?.value.polluted),
    ])`);
    expect(inPage).toEqual([false, 'Infinity']);
    // The same question in the main process, through which the value has passed on its way back.
    expect(await sample.run(() => 'polluted' in {})).toBe(false);
  });

  test('lets nobody onto its socket without the key', async () => {
    // The port is not known to the test, so it is read from the servers that listen in the main
    // process.
    const ports = await sample.run(() =>
      (Reflect.get(process, '_getActiveHandles') as () => Server[])()
        .filter((handle) => handle.listening)
        .map((server) => (server.address() as AddressInfo).port),
    );
    const stranger = new WebSocket(`ws://127.0.0.1:${ports[0]}/guessed`);
    // `once` rejects when the socket emits an error before it opens, and the error of ws names the
    // HTTP status of the refused upgrade.
    await expect(once(stranger, 'open')).rejects.toThrow('401');
  });

  test('knows the paths of chosen and of dropped files', async () => {
    const paths = ['一.txt', 'two.txt'].map((name) => join(sample.profile, name));
    paths.forEach((path) => writeFileSync(path, 'x'));
    // Without preventDefault on dragover the page would not accept a drop, and without it on drop
    // Chromium would open the files.
    await callPage(`{
      window.seen = [];
      const note = (files) => seen.push([...files].map((file) => api.pathOf(file)));
      document.querySelector('[type=file]').onchange = (event) => note(event.target.files);
      document.ondragover = (event) => event.preventDefault();
      document.ondrop = (event) => (event.preventDefault(), note(event.dataTransfer.files));
    }`);
    await sample.page.locator('[type=file]').setInputFiles(paths);
    // Playwright's file chooser covers the input field; a drop with real paths has to be sent over
    // the DevTools protocol, step by step as a pointer would cause it.
    const devtools = await sample.page.context().newCDPSession(sample.page);
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      const data = { items: [], files: paths, dragOperationsMask: 1 };
      await devtools.send('Input.dispatchDragEvent', { type, x: 200, y: 300, data });
    }
    await sample.page.waitForFunction('seen.length === 2');
    // One entry from the field and one from the drop, each with both paths in their order, the
    // non-ASCII name included.
    expect(await callPage('seen')).toEqual([paths, paths]);
  });
});

describe('a window', () => {
  test('has the size and address it was given, and follows maximizing', async () => {
    expect(await callPage('[innerWidth, innerHeight, location.hash]')).toEqual([1600, 900, '#first']);
    const states = await sample.run(async ({ BrowserWindow }) => {
      const window = BrowserWindow.getAllWindows()[0]!;
      const seen: unknown[] = [];
      for (const change of ['maximize', 'unmaximize', 'minimize', 'restore'] as const) {
        // Listens before it calls, since the event may come during the call itself.
        const changed = new Promise<void>((resolve) => window.once(change as 'maximize', () => resolve()));
        window[change]();
        await changed;
        seen.push([change, window.isMaximized(), window.isMinimized()]);
      }
      return seen;
    });
    expect(states).toEqual([
      ['maximize', true, false],
      ['unmaximize', false, false],
      ['minimize', false, true],
      ['restore', false, false],
    ]);
  });

  test('stays open while the application holds it', async () => {
    // The first close is prevented by the `once` listener, yet the second listener still notes it,
    // and the window counts as open. That listener is then used up, so the second close goes
    // through and is followed by closed. The 50 ms leave time for this; the 1 at the end is the
    // sample's first window.
    const events = await sample.run(async ({ BrowserWindow }) => {
      const window = new BrowserWindow({ show: false });
      const seen: string[] = [];
      window.once('close', (event) => event.preventDefault());
      window.on('close', () => seen.push('close'));
      window.on('closed', () => seen.push('closed'));
      window.close();
      seen.push(window.isDestroyed() ? 'gone' : 'open');
      window.close();
      await new Promise((resolve) => setTimeout(resolve, 50));
      return [...seen, BrowserWindow.getAllWindows().length];
    });
    expect(events).toEqual(['close', 'open', 'close', 'closed', 1]);
  });

  test('hands links that lead elsewhere to the application', async () => {
    await sample.run(({ BrowserWindow }) => {
      const { webContents } = BrowserWindow.getAllWindows()[0]!;
      const links: string[] = [];
      // The links arrive after this function has returned, so the list is kept on the global
      // object, where `recorded` finds it.
      Reflect.set(globalThis, 'links', links);
      webContents.setWindowOpenHandler(({ url }) => {
        links.push(`open ${url}`);
        return { action: 'deny' };
      });
      webContents.on('will-navigate', (event) => {
        links.push(`go ${event.url}`);
        event.preventDefault();
      });
    });
    for (const link of ['outside', 'mail', 'new-window']) {
      // The click leads to no navigation, as the application prevents it, so Playwright is told
      // not to wait for one.
      await sample.page.locator(`#${link}`).click({ noWaitAfter: true });
    }
    await expect
      .poll(() => recorded('links'))
      .toEqual([
        'go https://outside.invalid/page',
        'go mailto:someone@outside.invalid',
        'open https://outside.invalid/new',
      ]);
    // Neither the web link nor the mail link has moved the page away.
    expect(sample.page.url()).toContain('sample.html');
  });

  test('shows each shortcut to the application first', async () => {
    await sample.run(({ BrowserWindow }) => {
      BrowserWindow.getAllWindows()[0]!.webContents.on('before-input-event', (event, input) => {
        const { type, key, control } = input;
        Reflect.set(globalThis, 'shown', key);
        // Refuses Ctrl+R when pressed and Meta when released; everything else goes on to the page.
        if (type === 'keyUp' ? key === 'Meta' : control && key === 'r') event.preventDefault();
      });
    });
    // The page's keys are watched soon after somebody listens.
    await expect.poll(() => sample.page.keyboard.press('F9').then(() => recorded('shown'))).toBe('F9');
    await callPage(`window.keys = [];
      addEventListener('keydown', ({ key }) => keys.push(key));
      addEventListener('keyup', ({ key }) => key === 'Meta' && keys.push('released'));`);
    for (const key of ['a', 'Control+r', 'Control+b', 'F2', 'Meta']) await sample.page.keyboard.press(key);
    // Ctrl+R leaves only its Control, as the r was refused, while Ctrl+B gives both keys. Meta is
    // seen going down, but "released" is missing, because its keyup was held back.
    expect(await callPage('keys')).toEqual(['a', 'Control', 'Control', 'b', 'F2', 'Meta']);
  });

  test.each([
    ['Control+w', true],
    ['Control+Shift+C', true],
    ['F5', true],
    ['Alt+ArrowLeft', true],
    ['Control+c', false],
    ['Control+Shift+Z', false],
    ['Control+Backspace', false],
    ['w', false],
  ])('after the page has had %s, Chromium is kept from it: %s', async (keys, isKept) => {
    // The page stops the event on its way up and must still find it untouched, so `before` is
    // false in every case. The event is kept and asked again after the key press: by then the
    // default is prevented for keys such as Ctrl+W, while copying and typing stay with Chromium.
    await callPage(`document.querySelector('textarea').onkeydown = (event) => {
      event.stopPropagation();
      window.pressed = { event, before: event.defaultPrevented };
    }`);
    await sample.page.locator('textarea').press(keys);
    expect(await callPage('[pressed.before, pressed.event.defaultPrevented]')).toEqual([false, isKept]);
  });
});

test('a context menu is drawn at the pointer and acts on the selected text', async () => {
  // The listener stays for the whole test, so each right click below builds a new menu from the
  // edit flags of that moment.
  await sample.run(({ BrowserWindow, Menu }) => {
    const { webContents } = BrowserWindow.getAllWindows()[0]!;
    webContents.on('context-menu', (_event, { editFlags, selectionText }) => {
      Reflect.set(globalThis, 'selected', selectionText);
      Menu.buildFromTemplate([
        { label: '复制', enabled: editFlags.canCopy, click: () => webContents.copy() },
        { label: '粘贴', enabled: editFlags.canPaste, click: () => webContents.paste() },
        { type: 'separator' },
        { label: '说明', enabled: false },
      ]).popup();
    });
  });
  const field = sample.page.locator('textarea');
  const item = (name: string) => sample.page.getByRole('menuitem', { name });
  await field.fill('abc');
  await field.selectText();
  await field.click({ button: 'right', position: { x: 10, y: 10 } });
  expect(await item('说明').isDisabled()).toBe(true);
  await item('复制').click();
  expect(await recorded('selected')).toBe('abc');
  // Choosing an item also removes the menu from the page.
  expect(await item('复制').count()).toBe(0);

  // Takes the selection away and puts the caret behind the text, so that pasting appends instead
  // of replacing.
  await field.press('End');
  await field.click({ button: 'right' });
  await item('粘贴').waitFor();
  // One step down has to reach 粘贴: nothing is selected, so 复制 before it has nothing to copy.
  await sample.page.keyboard.press('ArrowDown');
  await sample.page.keyboard.press('Enter');
  // Pasting ends some time after the key press, hence the poll: "abc" in the field and "abc" from
  // the clipboard.
  await expect.poll(() => field.inputValue()).toBe('abcabc');

  // As in a terminal, whose keyboard is a hidden field.
  await callPage(
    "document.querySelector('#views').oncontextmenu = () => document.querySelector('textarea').focus()",
  );
  await sample.page.locator('#views').click({ button: 'right' });
  // The click was on another element, but the page's handler has moved the focus to the field, and
  // the paste has to follow the focus.
  await item('粘贴').click();
  await expect.poll(() => field.inputValue()).toBe('abcabcabc');
});

test('dialogs take their answers from the file of a test', async () => {
  // Each dialog uses up one answer: a tab separates several paths, and an empty answer cancels.
  sample.answerDialogs('/一\t/二', '', '/三');
  const ask = () => sample.run(({ dialog }) => dialog.showOpenDialog({}));
  expect(await ask()).toEqual({ canceled: false, filePaths: ['/一', '/二'] });
  expect(await ask()).toEqual({ canceled: true, filePaths: [] });
  // The save dialog draws from the same queue and gets the third answer, as a single path.
  expect(await sample.run(({ dialog }) => dialog.showSaveDialog({}))).toEqual({
    canceled: false,
    filePath: '/三',
  });
  // With no answers left, a dialog counts as cancelled, so a test does not hang on it.
  expect(await ask()).toEqual({ canceled: true, filePaths: [] });
});

test('quitting waits until the application lets go', async () => {
  // Has its own sample, since quitting the shared one would take it from the other tests.
  const other = await startSample();
  await other.run(({ app }) => {
    const say = (event: string) => console.log(event);
    app.on('before-quit', () => say('before-quit'));
    app.on('window-all-closed', () => app.quit());
    app.on('quit', () => say('quit'));
    // Holds the first attempt only. The second, 50 ms later, meets no listener and runs through to
    // quit.
    app.once('will-quit', (event) => {
      event.preventDefault();
      say('held');
      setTimeout(() => app.quit(), 50);
    });
  });
  const answer = other.process.kill('SIGTERM');
  expect(answer).toBe(true);
  expect(await other.ended).toBe(0);
  // A held attempt starts again from the beginning, so before-quit appears twice but quit once.
  expect(other.lines).toEqual(['before-quit', 'held', 'before-quit', 'quit']);
  await other.stop();
});

// SIGKILL leaves the main process no chance to run its own exit handler, so the cleaning up has to
// be done by another process that outlives it.
test('nothing is left when the main process is killed', async () => {
  const other = await startSample();
  const leftOver = join(other.profile, 'chromium-temporary');
  // Makes sure that the folder was there at all; otherwise its absence below would prove nothing.
  expect(existsSync(leftOver)).toBe(true);
  // Set up before the kill, or the disconnection could pass unnoticed and the wait would not end.
  const gone = new Promise((resolve) => other.page.context().browser()!.once('disconnected', resolve));
  other.process.kill('SIGKILL');
  await gone;
  // The folder is removed after the browsers have been ended, so it may still exist for a moment
  // after the disconnection.
  await expect.poll(() => existsSync(leftOver)).toBe(false);
  await other.stop();
});
