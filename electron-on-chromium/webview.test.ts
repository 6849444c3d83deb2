/*
 * Tests the web view from end to end: pages come from local servers, are shown by a `<webview>` in
 * the sample window, and are observed from both sides. In the window `openView` collects the
 * events in `told`; in the main process the handlers from `beforeAll` note popups and created
 * contents in a global `seen`. All tests share one application and one `browser` session, so what
 * one of them sets there is met by the next, and their order matters. Since most results arrive
 * later than the call that causes them, they are polled for.
 */
import { execFileSync } from 'node:child_process';
import { X509Certificate } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer as createWebServer, type RequestListener, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildLayer, startSample, type Sample } from './testing/startSample';

let sample: Sample;
const servers: Server[] = [];
let site: string;
let secureSite: string;
/**
 * The certificate's digest in the form in which the verify procedure receives it, so the two can
 * be compared as text.
 */
let fingerprint: string;

/**
 * The fields stand side by side, each 100 pixels wide, so clicks 50, 150 and 250 pixels from the
 * left hit the link, the popup link and the input. The black ground is what the drawing test looks
 * for.
 */
const PAGE = `<!doctype html><title>第一页</title><link rel="icon" href="/icon.png"><body style="margin:0;background:#000">
  <a href="/second" style="position:absolute;left:0;top:0;width:100px;height:100px">second</a>
  <a href="/popup" target="_blank" style="position:absolute;left:100px;top:0;width:100px;height:100px">popup</a>
  <input style="position:absolute;left:200px;top:0;width:100px;height:100px">`;

/**
 * Has a disabled, a hidden and a grouped option, which a list must treat differently. The choice
 * becomes the title, which a test can read from outside.
 */
const SELECT = `<body style="margin:0"><select style="height:30px" onchange="document.title = this.value">
  <option>一<option disabled>二<option hidden>三<optgroup label="组"><option>四</optgroup></select>`;

/**
 * The title becomes name and size of the chosen files: a file `a` of one byte and a file `b` of
 * one byte give `a1,b1`.
 */
const FILE_FIELDS = `<body style="margin:0" onchange="document.title = [...event.target.files].map(({ name, size }) => name + size)">
  <input type="file" multiple style="display:block;height:30px"><input type="file" webkitdirectory style="height:30px">`;

const serve: RequestListener = (request, response) => {
  const path = request.url!;
  response.setHeader('content-type', 'text/html; charset=utf-8');
  if (path === '/icon.png') response.writeHead(404).end();
  else if (path === '/cookies') response.end(`<title>${request.headers.cookie ?? 'none'}</title>`);
  else if (path === '/counting')
    response.end('<p>0</p><script>setInterval(() => document.querySelector("p").textContent++, 20)</script>');
  else if (path === '/select') response.end(SELECT);
  else if (path === '/fields') response.end(FILE_FIELDS);
  else if (path === '/second') response.end('<title>第二页</title>');
  else if (path.startsWith('/file')) {
    // Each download announces 300,000 bytes and sends 200,000 at first. `/file-whole` sends the
    // missing 100,000, `/file-broken` cuts the connection after 100 ms, and any other name leaves
    // the response open, so that it can only be cancelled.
    response.setHeader('content-disposition', 'attachment; filename="data.bin"');
    response.setHeader('content-length', 300_000);
    response.write(Buffer.alloc(200_000));
    if (path === '/file-whole') response.end(Buffer.alloc(100_000));
    if (path === '/file-broken') setTimeout(() => response.destroy(), 100);
  } else response.end(PAGE);
};

/**
 * Port 0 lets the system choose a free port, which is known only once the server listens. The
 * server is noted for `afterAll`.
 */
async function listen(server: Server) {
  servers.push(server);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

/**
 * Signed with its own key, so no authority vouches for it and Chromium refuses it with
 * `ERR_CERT_AUTHORITY_INVALID`. Needs `openssl` on the path.
 */
function selfSigned(folder: string) {
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')];
  const options =
    '-x509 -nodes -newkey ec -pkeyopt ec_paramgen_curve:P-256 -subj /CN=127.0.0.1 -keyout'.split(' ');
  execFileSync('openssl', ['req', ...options, key, '-out', cert], { stdio: 'ignore' });
  return { key: readFileSync(key), cert: readFileSync(cert) };
}

/** Opens a web view in the window and waits until it has loaded or failed; gives the id of its contents. */
const openView = (url: string) =>
  sample.page.evaluate<number>(`new Promise((resolve) => {
    const view = document.createElement('webview');
    view.setAttribute('partition', 'browser');
    view.setAttribute('allowpopups', '');
    view.setAttribute('src', ${JSON.stringify(url)});
    view.style.flex = '1';
    window.told = [];
    for (const name of ['did-attach', 'dom-ready', 'did-navigate', 'did-stop-loading', 'page-title-updated',
      'page-favicon-updated', 'did-fail-load'])
      view.addEventListener(name, (event) => told.push([name, event.title ?? event.errorDescription ?? event.url]));
    view.addEventListener('did-stop-loading', () => resolve(view.getWebContentsId()), { once: true });
    document.querySelector('#views').replaceChildren(view);
  })`);

/**
 * Gives title, can go back and can go forward, in this order. The id goes along as an argument
 * because the function runs in the other process.
 */
const stateOf = (id: number) =>
  sample.run(({ webContents }, wanted) => {
    const view = webContents.fromId(wanted)!;
    const { navigationHistory } = view;
    return [view.getTitle(), navigationHistory.canGoBack(), navigationHistory.canGoForward()];
  }, id);

beforeAll(async () => {
  buildLayer();
  // Comes before the certificate, whose files are put into the sample's profile and vanish with
  // it.
  sample = await startSample();
  const secrets = selfSigned(sample.profile);
  // Node writes the digest as pairs of hex digits with colons: `AB:CD` becomes `ABCD`, then two
  // bytes, then base64.
  const digest = new X509Certificate(secrets.cert).fingerprint256.replaceAll(':', '');
  fingerprint = `sha256/${Buffer.from(digest, 'hex').toString('base64')}`;
  site = `http://127.0.0.1:${await listen(createWebServer(serve))}`;
  secureSite = `https://127.0.0.1:${await listen(createSecureServer(secrets, serve))}`;
  await sample.run(({ app, session }) => {
    const seen = { popups: [] as string[], created: [] as string[], trusted: 'none' };
    // Kept on the global object of the main process, where the handlers below and later calls of
    // `run` both reach it.
    Object.assign(globalThis, { seen });
    const browser = session.fromPartition('browser');
    browser.setPermissionRequestHandler((_contents, permission, answer) =>
      answer(permission === 'geolocation'),
    );
    // Reads `trusted` at each check, so a test can change the verdict without setting a new
    // procedure. It starts as `none`, which equals no fingerprint.
    browser.setCertificateVerifyProc(({ certificate }, answer) => {
      answer(certificate.fingerprint === Reflect.get(globalThis, 'seen').trusted ? 0 : -3);
    });
    // Set before the first view is opened, so that none is missed. Popups are only noted and then
    // denied, so no window opens for them.
    app.on('web-contents-created', (_event, contents) => {
      seen.created.push(contents.getType());
      contents.setWindowOpenHandler(({ url }) => {
        seen.popups.push(url);
        return { action: 'deny' };
      });
    });
  });
});
afterAll(async () => {
  // The sample is undefined if `beforeAll` failed before it had started.
  await sample?.stop();
  for (const server of servers) {
    // Without this, connections still open, such as that of an endless download, would keep the
    // server from closing.
    server.closeAllConnections();
    server.close();
  }
});

const seen = () =>
  sample.run(() => Reflect.get(globalThis, 'seen') as { popups: string[]; created: string[] });

// Has to be the first to open a view: it expects exactly one entry in `created` and one in
// `popups`, and both lists only grow.
test('a web view loads, tells what happens and goes back', async () => {
  const id = await openView(site);
  await expect
    .poll(() => sample.page.evaluate('told'))
    .toEqual(
      expect.arrayContaining([
        ['did-attach', undefined],
        ['did-navigate', `${site}/`],
        ['page-title-updated', '第一页'],
      ]),
    );
  expect((await seen()).created).toEqual(['webview']);

  const { x, y } = (await sample.page.locator('webview').boundingBox())!;
  await sample.page.mouse.click(x + 150, y + 50);
  await expect.poll(async () => (await seen()).popups).toEqual([`${site}/popup`]);
  // The click puts the focus into the input, without which the typed text would go nowhere.
  await sample.page.mouse.click(x + 250, y + 50);
  await sample.page.keyboard.type('Aé1');
  const devtools = await sample.page.context().newCDPSession(sample.page);
  // An input method turns the comma into a sign of its own.
  const comma = { key: ',', windowsVirtualKeyCode: 188, text: '，' };
  // Sent as a raw key event, because the key and the text it yields have to differ here.
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyDown', ...comma });
  const typed = () =>
    sample.run(
      ({ webContents }, view) =>
        webContents.fromId(view)!.executeJavaScript('document.querySelector("input").value'),
      id,
    );
  await expect.poll(typed).toBe('Aé1，');

  await sample.page.mouse.click(x + 50, y + 50);
  // Following the link leaves something to go back to and nothing ahead; after `goBack` it is the
  // other way round.
  await expect.poll(() => stateOf(id)).toEqual(['第二页', true, false]);
  await sample.run(({ webContents }, view) => webContents.fromId(view)!.navigationHistory.goBack(), id);
  await expect.poll(() => stateOf(id)).toEqual(['第一页', false, true]);
});

test('what a web view shows is drawn in the window', async () => {
  await openView(site);
  // Reads one pixel near the lower right corner, away from the links. Black must be opaque: a
  // canvas that was never drawn on gives `[0, 0, 0, 0]`, so the 255 proves that a picture arrived.
  const colour = () =>
    sample.page.evaluate(`(() => {
      const canvas = document.querySelector('webview canvas');
      return [...canvas.getContext('2d').getImageData(canvas.width - 5, canvas.height - 5, 1, 1).data];
    })()`);
  await expect.poll(colour).toEqual([0, 0, 0, 255]);
});

test('a view that cannot be seen is drawn again when it can', async () => {
  await openView(`${site}/counting`);
  // Counts the pictures by replacing `drawImage` in the window for the given time and then putting
  // the old one back. The page changes its text every 20 ms, so a view that is drawn at all has
  // new frames within 200 ms.
  const framesIn = (milliseconds: number) =>
    sample.page.evaluate<number>(`new Promise((resolve) => {
      const draw = CanvasRenderingContext2D.prototype.drawImage;
      let frames = 0;
      CanvasRenderingContext2D.prototype.drawImage = function (...picture) {
        frames++;
        draw.apply(this, picture);
      };
      setTimeout(() => {
        CanvasRenderingContext2D.prototype.drawImage = draw;
        resolve(frames);
      }, ${milliseconds});
    })`);
  // Changes the parent and only its visibility, so the view keeps its size and has to notice
  // through an attribute of another element.
  const show = (visibility: string) =>
    sample.page.evaluate(`document.querySelector('#views').style.visibility = '${visibility}'`);
  await expect.poll(() => framesIn(200)).toBeGreaterThan(0);
  await show('hidden');
  // Polled, since a frame already under way may still be drawn after the hiding.
  await expect.poll(() => framesIn(200)).toBe(0);
  await show('visible');
  await expect.poll(() => framesIn(200)).toBeGreaterThan(0);
});

test('a select shows its list and takes a choice from it', async () => {
  const id = await openView(`${site}/select`);
  const { x, y } = (await sample.page.locator('webview').boundingBox())!;
  // The page inside the view, as Playwright sees it. The list is part of that page, so its
  // positions count from the view's corner and `x` and `y` are added for a click in the window.
  const view = await sample.pageAt(`${site}/select`);
  await sample.page.mouse.click(x + 10, y + 10);
  await expect.poll(() => view.getByRole('menuitem').allTextContents()).toEqual(['✓ 一', '二', '组', '四']);
  const item = (await view.getByRole('menuitem', { name: '四' }).boundingBox())!;
  await sample.page.mouse.click(x + item.x + 10, y + item.y + 10);
  await expect.poll(async () => (await stateOf(id))[0]).toBe('四');

  // Space opens the list, ArrowUp goes from `四` past the group's label and the disabled `二` to
  // `一`, and Enter takes it.
  for (const key of ['Space', 'ArrowUp', 'Enter']) await sample.page.keyboard.press(key);
  await expect.poll(async () => (await stateOf(id))[0]).toBe('一');
});

test('a page takes chosen files and the files of a chosen folder', async () => {
  const folder = join(sample.profile, 'chosen');
  mkdirSync(folder);
  for (const name of ['a', 'b', 'c']) writeFileSync(join(folder, name), name);
  // Three answers for three dialogs: two files separated by a tab, an empty line for a dialog that
  // is cancelled, and the folder.
  sample.answerDialogs([join(folder, 'a'), join(folder, 'b')].join('\t'), '', folder);
  const id = await openView(`${site}/fields`);
  const { x, y } = (await sample.page.locator('webview').boundingBox())!;
  // Both fields are 30 pixels high and stand one below the other, so 15 hits the middle of the
  // first and 45 that of the second.
  const choose = (top: number) => sample.page.mouse.click(x + 20, y + top);
  // Sorted, so that the order in which the files are handed over does not matter.
  const chosen = async () =>
    String((await stateOf(id))[0])
      .split(',')
      .sort();
  await choose(15);
  await expect.poll(chosen).toEqual(['a1', 'b1']);
  // The operator has changed his mind, and chooses again.
  await choose(45);
  await choose(45);
  await expect.poll(chosen).toEqual(['a1', 'b1', 'c1']);
});

test('an address that Chromium takes and Node does not loads like any other', async () => {
  // Keeps scheme and port and changes the host to one whose `xn--` part is no valid Punycode,
  // which Node's `URL` rejects. Chromium takes names under `localhost` to the own machine, so the
  // same server answers.
  const odd = (address: string) => address.replace('127.0.0.1', 'xn--a.localhost');
  const id = await openView(odd(site));
  await expect.poll(async () => (await stateOf(id))[0]).toBe('第一页');
  const permission = await sample.run(
    ({ webContents }, view) =>
      webContents
        .fromId(view)!
        .executeJavaScript(
          "navigator.permissions.query({ name: 'notifications' }).then(({ state }) => state)",
        ),
    id,
  );
  expect(permission).toBe('denied');

  await openView(odd(secureSite));
  await expect
    .poll(() => sample.page.evaluate('told'))
    .toContainEqual(['did-fail-load', expect.stringContaining('ERR_CERT')]);
  // A failed parse in the main process might leave the page loading all the same; it would show in
  // the error output.
  expect(sample.errorLines.join()).not.toContain('Invalid URL');
});

test('a page that cannot be reached tells why, once', async () => {
  const gone = createWebServer();
  const port = await listen(gone);
  // The server listened only to get a port that was free; once it is closed, a connection there is
  // refused.
  await new Promise((resolve) => gone.close(resolve));
  await openView(`http://127.0.0.1:${port}/`);
  const told = await sample.page.evaluate<[string, string][]>('told');
  // Compares the whole filtered list, so a second `did-fail-load` would fail the test.
  expect(told.filter(([name]) => name === 'did-fail-load')).toEqual([
    ['did-fail-load', 'ERR_CONNECTION_REFUSED'],
  ]);
});

test('the session has cookies of its own and grants what the application grants', async () => {
  const cookies = await sample.run(async ({ session }, url) => {
    const browser = session.fromPartition('browser');
    // Set without an expiry and without a domain, hence `session` and `hostOnly` below. That the
    // server then gets `psession=a b` shows that the view uses the cookies of this session.
    await browser.cookies.set({ url, name: 'psession', value: 'a b', httpOnly: true, sameSite: 'lax' });
    return browser.cookies.get({ url, name: 'psession' });
  }, site);
  expect(cookies).toMatchObject([
    { value: 'a b', httpOnly: true, sameSite: 'lax', session: true, hostOnly: true },
  ]);
  const id = await openView(`${site}/cookies`);
  await expect.poll(async () => (await stateOf(id))[0]).toBe('psession=a b');
  const permissions = await sample.run(
    ({ webContents }, view) =>
      webContents.fromId(view)!.executeJavaScript(`Promise.all(['geolocation', 'notifications'].map(
        async (name) => (await navigator.permissions.query({ name })).state))`),
    id,
  );
  // The page sees what the handler from `beforeAll` answers: yes for geolocation, no for the rest.
  expect(permissions).toEqual(['granted', 'denied']);
});

test('a failing certificate loads only when the application accepts it', async () => {
  const refused = await openView(secureSite);
  await expect
    .poll(() => sample.page.evaluate('told'))
    .toContainEqual(['did-fail-load', 'ERR_CERT_AUTHORITY_INVALID']);
  expect((await stateOf(refused))[0]).toBe('');
  // From here on the fingerprint stays accepted, also for later tests, so tests that need a
  // refusal belong before this one.
  await sample.run((_electron, trusted) => {
    Reflect.get(globalThis, 'seen').trusted = trusted;
  }, fingerprint);
  // The refused view itself must recover on a reload, and a new view must load at once.
  await sample.run(({ webContents }, view) => webContents.fromId(view)!.reload(), refused);
  await expect.poll(async () => (await stateOf(refused))[0]).toBe('第一页');
  const accepted = await openView(secureSite);
  await expect.poll(async () => (await stateOf(accepted))[0]).toBe('第一页');
});

// The last value is the size of the saved file; undefined means that no file may be left at the
// path.
test.each([
  ['/file-whole', 'completed', 300_000],
  ['/file-broken', 'interrupted', undefined],
  ['/file-endless', 'cancelled', undefined],
])('the download of %s ends as %s', async (path, state, size) => {
  const savePath = join(sample.profile, `saved${path.replace('/', '-')}`);
  await openView(site);
  // Not awaited here, but further down: the promise settles with the file name and the final state
  // once the download is done.
  const ended = sample.run(
    ({ session, webContents }, url, to) =>
      new Promise((resolve) => {
        // Set before `loadURL`, so the event cannot be missed, and with `once`, so that each case
        // deals with its own download.
        session.fromPartition('browser').once('will-download', (_event, item) => {
          item.setSavePath(to);
          // Cancels at the first progress, as this download would never finish by itself.
          if (url.endsWith('endless')) item.once('updated', () => item.cancel());
          item.once('done', (_done, result) => resolve([item.getFilename(), result]));
        });
        const view = webContents.getAllWebContents().find((contents) => contents.getType() === 'webview')!;
        void view.loadURL(url).catch(() => {}); // a download is no page
      }),
    site + path,
    savePath,
  );
  expect(await ended).toEqual(['data.bin', state]);
  expect(existsSync(savePath) ? readFileSync(savePath).length : undefined).toBe(size);
});
