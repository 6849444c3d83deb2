/*
 * Tests the graphical console from end to end: a simulated machine draws, the node passes its
 * screen on over sockets, and the console window's picture, pointer and status are compared with
 * the machine. Input takes the opposite way and is read from the machine's record. Each test plugs
 * a machine into the shared node and then opens the window; afterwards the window is closed and
 * the node's sockets must be gone. Nearly all checks poll, since drawing and input arrive with a
 * delay.
 */
import { randomBytes } from 'node:crypto';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest';
import { SEGMENT_FLAG, type Rectangle } from '@bridge/spice';
import { BITMAP_FORMAT } from '../main/spice/images/bitmap';
import { openApp, type App } from './app';
import { connectConsole, consoleWindowOf } from './console-window';
import { closeWindow } from './controls';
import { movesWindow } from './drag-regions';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { joinToScreen, SCREEN_PATH } from './peers/fleet/virt/screens';
import { startMachine, type MachineOptions } from './peers/qemu/machine';
import { driveQxl, type Bitmap, type PointerShape } from './peers/qemu/qxl';
import { driveVga, gradient, noise, pixelsOf } from './peers/qemu/vga';

/**
 * Expected both when the machine goes away during a session and when the node refuses because the
 * instance is not running.
 */
const STOPPED = '虚拟机已停止或正在重启（恢复运行后点击重连）';
const HOVER_MODE = '已连接（悬停模式：光标移出画面即停止转发）';
const PASTE = '粘贴文本到虚拟机（按按键逐字输入）';

let app: App;
let fleet: ReturnType<typeof fleetOf>;
/**
 * Replaced during the test of lost machines, so hooks and helpers read the variable at the time of
 * use.
 */
let node: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  fleet = fleetOf(app.page);
  node = await fleet.startNode(1, { type: '4' });
});
// Leaves the node without faults and without a console. Waiting for zero sockets keeps a late
// disconnection from reaching into the next test's count.
afterEach(async () => {
  node.faults.clear();
  const opened = app.page
    .context()
    .pages()
    .find((page) => page.url().includes('spice-console'));
  if (opened) await closeWindow(opened);
  await expect.poll(node.openSockets).toBe(0);
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/** From now on the node's instances have this machine's screen. */
async function plugIn(options?: MachineOptions) {
  const machine = await startMachine(options);
  // Vitest runs these callbacks after the afterEach hooks, so the window is already closed when
  // the machine stops.
  onTestFinished(machine.stop);
  // Runs for each socket that is opened on the screen path, and joins it to this machine.
  node.talk(SCREEN_PATH, (socket) => joinToScreen(socket, machine.address));
  return machine;
}

test.for(['unix', 'tcp'] as const)('the window equals the screen of a VGA card (%s)', async (transport) => {
  const machine = await plugIn({ transport });
  const vga = await driveVga(machine);
  await vga.setMode(640, 480);
  await vga.paint(gradient);
  const window = await connectConsole(app, 1, 'vm');
  // An empty string means no difference. Polling gives the strips time to arrive and be drawn.
  const looksTheSame = () => expect.poll(() => window.differenceFrom(machine)).toBe('');
  await looksTheSame();
  // A screen that fits is shown at its own size, one pixel to one.
  expect(await window.screen.boundingBox()).toMatchObject({ width: 640, height: 480 });

  await vga.paint(noise, 100);
  await looksTheSame();

  // More strips than the server sends without an acknowledgement.
  await vga.setMode(1920, 600);
  await vga.paint(gradient);
  await looksTheSame();
  // A screen wider than the window is scaled to its inner width, and the height is rounded down: a
  // width of 1000 would give 600 × 1000 / 1920 = 312.5, so 312.
  const width = await window.page.evaluate(() => innerWidth);
  expect(await window.screen.boundingBox()).toMatchObject({
    width,
    height: Math.floor((600 * width) / 1920),
  });
});

test.for(['unix', 'tcp'] as const)(
  'the window follows the drawing commands of a QXL card (%s)',
  async (transport) => {
    const machine = await plugIn({ transport, card: 'qxl' });
    const qxl = await driveQxl(machine, 320, 240);
    const window = await connectConsole(app, 1, 'vm');
    // Rectangles are top, left, bottom, right, so a screen of 320 by 240 ends in 240, 320.
    const whole: Rectangle = [0, 0, 240, 320];
    // Random pixels for 32 by 16: 2048 bytes at 32 bits, 512 at 8 and 256 at 4. Fields in more
    // come last and can add a palette or change the row order.
    const picture = (format: number, bitsPerPixel: number, more?: Partial<Bitmap>): Bitmap => ({
      ...{ format, width: 32, height: 16, data: randomBytes((32 * 16 * bitsPerPixel) / 8) },
      ...more,
    });
    // Takes x before y but builds the box with y first: at(100, 10) gives [10, 100, 26, 132], the
    // size of one picture.
    const at = (x: number, y: number) => ({ box: [y, x, y + 16, x + 32] as Rectangle });
    // Two commands share this object and its id, so the second one tests a palette that the client
    // has already met. They have to stay in this order.
    const palette = { id: 7, colors: Array.from({ length: 256 }, () => noise(0, 0)) };
    const { BEGIN, END, CLOSE } = SEGMENT_FLAG;
    // prettier-ignore
    const commands: Record<string, () => Promise<unknown>> = {
    'a large picture': () => qxl.copy({ box: whole }, { format: BITMAP_FORMAT.FMT_32BIT, width: 320, height: 240, data: pixelsOf(320, 240, gradient) }),
    'a clipped fill': () => qxl.fill({ box: [10, 10, 60, 90], clip: [[0, 0, 30, 40], [40, 50, 99, 99]] }, 0x123456),
    blackness: () => qxl.black(at(100, 10)),
    whiteness: () => qxl.white(at(140, 10)),
    'an inversion under overlapping clips': () => qxl.invert({ box: whole, clip: [[20, 20, 90, 300], [50, 60, 120, 200]] }),
    'a picture with alpha, bottom row first': () => qxl.copy(at(10, 130), picture(BITMAP_FORMAT.FMT_RGBA, 32, { topDown: false })),
    'a part of a picture': () => qxl.copy({ box: [130, 50, 138, 66] }, picture(BITMAP_FORMAT.FMT_32BIT, 32), [4, 8, 12, 24]),
    'a picture with a palette': () => qxl.copy(at(90, 130), picture(BITMAP_FORMAT.FMT_8BIT, 8, { palette })),
    'one with the same palette': () => qxl.copy(at(130, 130), picture(BITMAP_FORMAT.FMT_4BIT_BE, 4, { palette })),
    'an opaque draw': () => qxl.opaque(at(170, 130), picture(BITMAP_FORMAT.FMT_32BIT, 32), 0xfedcba),
    'scrolling down under two bands': () => qxl.copyBits({ box: [8, 0, 200, 320], clip: [[8, 0, 100, 320], [100, 10, 200, 300]] }, 0, 0),
    'a closed path': () => qxl.stroke({ box: whole }, [{ flags: BEGIN | END | CLOSE, pts: [200, 150, 260, 150, 260, 190, 200, 190] }], 0xff0000),
    'a clipped line': () => qxl.stroke({ box: whole, clip: [[0, 30, 240, 60]] }, [{ flags: BEGIN | END, pts: [5, 210, 300, 210] }], 0x00ff00),
    'an open path': () => qxl.stroke({ box: whole }, [{ flags: BEGIN | END, pts: [100, 200, 150, 200, 150, 230] }], 0x00ffff),
    'slanted lines': () => qxl.stroke({ box: whole }, [{ flags: BEGIN | END, pts: [300, 20, 251, 30, 270, 91, 310, 51, 400, 51] }], 0xff00ff),
    text: () => qxl.text({ box: whole }, [{ position: [20, 230], origin: [1, -4], rows: [0x80, 0xc1, 0x3c, 0x0f] }, { position: [30, 230], origin: [0, -2], rows: [0xaa, 0x55] }], 0xffff00),
    'a copy from another surface': async () => {
      // The surface must exist and be drawn on before it is copied from. The picture fills rows 8
      // to 24 and columns 8 to 40, while the copied part starts at 4, 4; it therefore takes in a
      // strip of 4 pixels above and to the left of the picture.
      await qxl.createSurface(1, 64, 64);
      await qxl.copy({ ...at(8, 8), surface: 1 }, picture(BITMAP_FORMAT.FMT_32BIT, 32));
      await qxl.copySurface(at(280, 200), 1, [4, 4, 20, 36]);
    },
  };

    // The commands draw on top of each other on one screen, so each is compared with the screen
    // that the one before it left.
    let before = await machine.screendump();
    for (const [what, draw] of Object.entries(commands)) {
      await draw();
      // First the machine itself must have changed; otherwise the window could match the old
      // screen and the check would pass too early. A new command therefore has to alter at least
      // one pixel, or this poll times out.
      await expect
        .poll(async () => (await machine.screendump()).rgb.equals(before.rgb), { message: what })
        .toBe(false);
      await expect.poll(() => window.differenceFrom(machine), { message: what }).toBe('');
      before = await machine.screendump();
    }
  },
);

test("the machine's pointer shows, moves, changes and hides, and follows the operator's with a tablet", async () => {
  const machine = await plugIn({ card: 'qxl' });
  const qxl = await driveQxl(machine, 320, 240);
  const window = await connectConsole(app, 1, 'vm');
  // A square of 8 by 8 in one colour. The four bytes are blue, green, red, alpha, and Buffer.alloc
  // repeats them for all 64 pixels; [0, 0, 255, 255] is read back from the window as red, [255, 0,
  // 0, 255].
  const shape = (id: number, bgra: number[]): PointerShape => ({
    ...{ id, size: 8, hotSpot: [2, 3] },
    pixels: Buffer.alloc(8 * 8 * 4, Buffer.from(bgra)),
  });
  const red = shape(1, [0, 0, 255, 255]);

  await qxl.setPointer(50, 60, red);
  // The picture's corner lies at the position minus the hot spot: 50 - 2 = 48 and 60 - 3 = 57.
  await expect.poll(window.pointer).toEqual({ x: 48, y: 57, rgba: [255, 0, 0, 255] });
  await qxl.movePointer(200, 100);
  await expect.poll(window.pointer).toMatchObject({ x: 198, y: 97 });
  // The half-transparent blue checks that the alpha value of 128 survives and that red and blue
  // are not swapped.
  await qxl.setPointer(200, 100, shape(2, [255, 0, 0, 128]));
  await expect.poll(window.pointer).toMatchObject({ rgba: [0, 0, 255, 128] });
  await qxl.hidePointer();
  await expect.poll(window.pointer).toBeNull();
  // The server has sent this one before, and only names it.
  await qxl.setPointer(20, 30, red);
  await expect.poll(window.pointer).toEqual({ x: 18, y: 27, rgba: [255, 0, 0, 255] });

  // With the tablet awake, the machine is to take absolute positions instead of relative
  // movements.
  await machine.wakeTablet();
  await window.screen.click();
  // Positions count once the server has changed its mode.
  await expect
    .poll(() => window.screen.hover({ position: { x: 80, y: 180 } }).then(window.pointer))
    .toMatchObject({ x: 78, y: 177 });
  // Positions are scaled to the screen and rounded down: 80 × 32767 / 320 = 8191.75 and 180 ×
  // 32767 / 240 = 24575.25. Only the last two entries count, since the repeated hovering may have
  // sent more.
  await expect.poll(() => machine.inputs.slice(-2)).toEqual(['abs x 8191', 'abs y 24575']);
});

test('keys, pasted text, mouse and wheel arrive from the console window, and from no other', async () => {
  const machine = await plugIn();
  const window = await connectConsole(app, 1, 'vm');
  const { keyboard, mouse } = window.page;
  // Compares the whole record and then empties it in place, as the machine keeps writing to the
  // same array. Because the match is exact, a call also proves that nothing else arrived since the
  // last one.
  async function arrives(...inputs: string[]) {
    await expect.poll(() => machine.inputs).toEqual(inputs);
    machine.inputs.length = 0;
  }
  await expect.poll(() => window.differenceFrom(machine)).toBe('');

  // Input sent from the main window must be dropped: the first record below has no trace of this
  // key.
  await app.page.evaluate(() => api.spiceSendInput({ t: 'key', code: 'KeyX', down: true }));
  expect(await app.page.evaluate(() => api.spiceCtl('close'))).toEqual({
    success: false,
    message: '未知指令 close',
  });
  // The picture does not have the focus yet, so an ordinary key stays in the window, while the
  // Meta key is passed on all the same.
  await keyboard.press('y');
  await keyboard.press('MetaRight');
  await arrives('+meta_r', '-meta_r');

  // The click gives the picture the focus and is not itself passed on, as the next record shows no
  // button.
  await window.screen.click();
  await expect.poll(window.status).toBe(HOVER_MODE);
  // PrintScreen is pressed too but is missing from the record: it is not forwarded.
  for (const key of ['a', 'ArrowUp', 'PrintScreen']) await keyboard.press(key);
  await arrives('+a', '-a', '+up', '-up');
  for (const key of ['Meta', 'Tab']) await keyboard.press(key);
  await arrives('+meta_l', '-meta_l', '+tab', '-tab');

  const { x, y, width, height } = (await window.screen.boundingBox())!;
  // The click before left the mouse in the centre of the picture, so this position is a movement
  // of 5 to the right and 3 up.
  await mouse.move(x + width / 2 + 5, y + height / 2 - 3);
  await arrives('rel x 5', 'rel y -3');
  await mouse.down({ button: 'right' });
  await mouse.up({ button: 'right' });
  await mouse.wheel(0, -100);
  await expect
    .poll(() => machine.inputs.filter((input) => !input.startsWith('rel')))
    .toEqual(['+right', '-right', '+wheel-up', '-wheel-up']);
  // The poll above ignored relative movements, so the record is emptied by hand for the exact
  // comparisons that follow.
  machine.inputs.length = 0;

  // The picture loses the focus while a key is down.
  await keyboard.down('Control');
  await window.button(PASTE).focus();
  await keyboard.up('Control');
  // One release must arrive, neither none, which would leave Control stuck in the machine, nor
  // two.
  await arrives('+ctrl', '-ctrl');

  // The paste button has the focus, so Enter opens the text field and must not reach the machine.
  await keyboard.press('Enter');
  const box = window.page.getByPlaceholder('粘贴或输入文本后点击发送…');
  // Five characters, of which the Chinese one is filtered out; a, B, ! and the line break remain,
  // hence the 4 on the send button.
  await box.fill('a中B!\n');
  // Then the main process knows of the field's focus.
  await window.settled();
  // While the text field has the focus, even Meta belongs to the window; the next record does not
  // contain it.
  await keyboard.press('Meta');
  await window.shows('已过滤 1 个不支持字符（中文等）');
  // If the field were part of a drag region, using the mouse in it would move the window.
  expect(await movesWindow(window.page, (await box.boundingBox())!)).toBe(false);
  await window.button('发送（4 字符）').press('Enter');
  // Capitals and signs are typed with Shift around the key: B as shift and b, ! as shift and 1.
  // The line break becomes ret.
  await arrives('+a', '-a', '+shift', '+b', '-b', '-shift', '+shift', '+1', '-1', '-shift', '+ret', '-ret');
  expect(await box.isVisible()).toBe(false);

  await window.button('发送 Esc 到虚拟机').click();
  await window.button('发送 Ctrl+Alt+Del 到虚拟机').click();
  // The combination is released in the reverse order of pressing.
  await arrives('+esc', '-esc', '+ctrl', '+alt', '+delete', '-delete', '-alt', '-ctrl');
  // With the field gone, Meta goes to the machine again.
  await keyboard.press('Meta');
  await arrives('+meta_l', '-meta_l');
});

test('each way to lose the machine is said in Chinese, and "重新连接" brings it back', async () => {
  const first = await plugIn();
  const window = await connectConsole(app, 1, 'vm');
  // Presses the button in the main area and waits for the outcome. A string is matched as a part
  // of the status, while the anchored patterns fix its start or all of it.
  async function reconnects(status: string | RegExp) {
    await window.page.getByRole('main').getByRole('button', { name: '重新连接' }).click();
    await expect.poll(window.status).toMatch(status);
  }

  await first.stop();
  await expect.poll(window.status).toBe(STOPPED);
  expect(await window.button(PASTE).isDisabled()).toBe(true);

  // The first four bytes, "HTTP", are 48 54 54 50 in hex; read as a little-endian number they give
  // the 0x50545448 of the message.
  node.talk(SCREEN_PATH, (socket) => socket.send('HTTP/1.1 400 Bad Request\r\n'));
  await reconnects('连接已断开：[main] 非 SPICE 明文链路 (magic=0x50545448)，该端口可能是 TLS 或其他协议');
  // The refusal comes before any screen is joined, yet it has to read the same as a machine that
  // has stopped.
  node.faults.set('/virt', { refuse: '实例未运行' });
  await reconnects(STOPPED);
  await node.stop();
  await reconnects(/^连接已断开：\[main\] socket: 连接被拒绝/);

  // The new node knows nothing of the old one's screen handler, so a machine has to be plugged in
  // again.
  node = await fleet.startNode(1);
  const second = await plugIn();
  await (await driveVga(second)).setMode(320, 200);
  await reconnects(/^已连接$/);
  await expect.poll(() => window.differenceFrom(second)).toBe('');
});

test("another instance takes the window over, and never shows the first one's screen", async () => {
  const machine = await plugIn();
  const asked: string[] = [];
  // Replaces the handler of plugIn with one that also records the address of each socket.
  node.talk(SCREEN_PATH, (socket, { request }) => {
    asked.push(request.url!);
    joinToScreen(socket, machine.address);
  });
  // Of those that are asked for before the window's page is ready, only the last is dialled.
  await app.page.evaluate(() =>
    Promise.all(['first', 'web/01'].map((instanceName) => api.spiceOpen({ nodeId: '1', instanceName }))),
  );
  const window = await consoleWindowOf(app);
  // One console session takes four sockets here. More would mean that the first instance had been
  // dialled as well.
  await expect.poll(node.openSockets).toBe(4);
  await expect.poll(() => window.differenceFrom(machine)).toBe('');
  // All four must name the same instance and carry the same session id.
  expect(asked).toEqual(Array(4).fill(asked[0]));
  // The slash in web/01 is encoded as %2F, or it would split the instance name into two path
  // segments.
  expect(asked[0]).toMatch(/^\/virt\/instances\/web%2F01\/vnc\/ws\?session=[0-9a-f-]{36}$/);

  // Incomplete arguments come back as a result with success false, whereas the unknown node below
  // makes the call reject.
  expect(await app.page.evaluate(() => api.spiceOpen({ nodeId: '1', instanceName: '' }))).toEqual({
    success: false,
    message: '参数不完整（nodeId/instanceName）',
  });
  await expect(app.page.evaluate(() => api.spiceOpen({ nodeId: '77', instanceName: 'db' }))).rejects.toThrow(
    '节点 77 不存在或无地址',
  );
  // Although the call was rejected, the window has moved on to db: it shows the new title and the
  // error, hides the old picture and gives up the sockets of web/01.
  await window.shows('图形控制台 · db');
  await expect.poll(window.status).toBe('连接已断开：节点 77 不存在或无地址');
  expect(await window.screen.isVisible()).toBe(false);
  await expect.poll(node.openSockets).toBe(0);
});
