/*
 * Measures how fast a graphical console decodes and draws pictures, and how it bears a screen that
 * changes 20 times a second. Decoding is timed in this process, the rest in a console window of
 * the app, whose node passes the screen's socket on to a machine started here. The window is
 * opened once and shared: each measurement points the node at its own machine and then reconnects
 * the session. The flood runs twice, over a unix socket and over TCP.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { lzDecode } from '../../main/spice/images/lz';
import { pack, u32, u8 } from '../../main/spice/writer';
import { openApp, type App } from '../app';
import { consoleWindowOf } from '../console-window';
import { fleetOf } from '../peers/fleet/in-application';
import type { FleetPeer } from '../peers/fleet/peer';
import { joinToScreen, SCREEN_PATH } from '../peers/fleet/virt/screens';
import { startMachine, type Machine } from '../peers/qemu/machine';
import type { Transport } from '../peers/qemu/process';
import { driveVga, noise, pixelsOf } from '../peers/qemu/vga';
import { figure, ms } from './figure';
import { measure } from './in-console';
import { median } from './median';
import { stopObserving, type UnobservedWindow } from './unobserved';

export const name = '图形控制台';

const [WIDTH, HEIGHT] = [1920, 1080];
const ROUNDS = 5;
const FLOOD = { SECONDS: 30, CHANGES_PER_SECOND: 20 };

/** Noise as LZ has it: nothing but literals, 32 pixels to a control byte. */
function decodingTime(): number {
  // Each word's bytes are reversed against the order in which u32 writes them, unlike the size
  // word in front of the magic. The fifth word is 4 * 1920 = 7680.
  const header = [1, 8, WIDTH, HEIGHT, 4 * WIDTH, 1].map((word) => u32(word).reverse());
  const literals = pack(u8(31), pixelsOf(24, 1, noise));
  // Buffer.alloc repeats the group of 32 pixels until the buffer is full. 1920 * 1080 / 32 = 64800
  // is whole, so the stream ends with a complete group.
  const stream = Buffer.alloc((literals.length * WIDTH * HEIGHT) / 32, literals);
  const image = pack(u32(0), Buffer.from('  ZL'), ...header, stream);
  const began = performance.now();
  lzDecode(image);
  return performance.now() - began;
}

/** From a new session's start until its first picture, which is one operation, has been drawn. */
const firstPictureTime = (window: UnobservedWindow) =>
  window.evaluate(async () => {
    // The clock starts before the reconnect, so building up the session counts too. The listener
    // removes itself at the first blit.
    const began = performance.now();
    await api.spiceCtl('reconnect');
    await new Promise<void>((resolve) => {
      const stop = api.spiceOnOp(({ op }) => void (op === 'blit' && (stop(), resolve())));
    });
    return performance.now() - began;
  });

const isWhite = (window: UnobservedWindow) =>
  window.evaluate(() => {
    // Has the size that flood sets with setMode. A white opaque pixel is four bytes of 255, which
    // read as one signed 32-bit number are -1, so one comparison per pixel is enough.
    const copy = new OffscreenCanvas(800, 600).getContext('2d')!;
    copy.drawImage(document.querySelector('canvas')!, 0, 0);
    return new Int32Array(copy.getImageData(0, 0, 800, 600).data.buffer).every((pixel) => pixel === -1);
  });

async function firstPictures(window: UnobservedWindow, node: FleetPeer) {
  const machine = await startMachine({ transport: 'tcp' });
  const vga = await driveVga(machine);
  await vga.setMode(WIDTH, HEIGHT);
  await vga.paint(noise);
  // Makes the server look at the screen.
  await machine.screendump();

  const times: Record<number, number[]> = { 1: [], 64: [] };
  // The two frame sizes alternate within a round, so a slow spell of the machine does not fall on
  // one of them alone. The node must learn the frame size before firstPictureTime reconnects,
  // since that is when the new session is joined to the screen.
  for (let round = 0; round < ROUNDS; round++)
    for (const kilobytes of [1, 64]) {
      node.talk(SCREEN_PATH, (socket) => joinToScreen(socket, machine.address, kilobytes * 1024));
      times[kilobytes]!.push(await firstPictureTime(window));
    }
  await machine.stop();
  // The large frames set the limit for the small ones: with a median of 40 ms for 64 KB, the 1 KB
  // frames may take 80 ms.
  const [small, large] = [median(times[1]!), median(times[64]!)];
  return {
    '其首幅画面，64 KB 帧': ms(large),
    '其首幅画面，1 KB 帧': ms(small, { atMost: 2 * large }),
  };
}

async function keyTime(window: UnobservedWindow, machine: Machine): Promise<number> {
  // An earlier '+a' left in the list would end the wait below at once.
  machine.inputs.length = 0;
  const began = performance.now();
  // Not awaited yet: the time ends when the machine has the key, not when the window has answered
  // the command.
  const pressed = window.send('Input.dispatchKeyEvent', { type: 'keyDown', code: 'KeyA' });
  while (!machine.inputs.includes('+a')) await pause(1);
  const time = performance.now() - began;
  await pressed;
  await window.send('Input.dispatchKeyEvent', { type: 'keyUp', code: 'KeyA' });
  return time;
}

async function flood(app: App, window: UnobservedWindow, node: FleetPeer, transport: Transport) {
  const machine = await startMachine({ transport });
  const vga = await driveVga(machine);
  await vga.setMode(800, 600);
  node.talk(SCREEN_PATH, (socket) => joinToScreen(socket, machine.address));
  await firstPictureTime(window);
  await window.evaluate(() => document.querySelector('canvas')!.click());

  const keys: Promise<number>[] = [];
  async function change(seconds: number): Promise<void> {
    // Runs 20 changes per second and presses a key at each twentieth, so 5 seconds give 5 keys and
    // 30 seconds give 30. The presses are not awaited here, so that a slow key does not hold up
    // the flood.
    for (let count = 1; count <= seconds * FLOOD.CHANGES_PER_SECOND; count++) {
      if (count % FLOOD.CHANGES_PER_SECOND === 0) keys.push(keyTime(window, machine));
      // Waits for both the paint and 50 ms, so slow painting lowers the rate instead of piling up.
      // The values run from 0 to 199 and never reach 0xff, which is kept for the last picture.
      await Promise.all([vga.flood(count % 200), pause(1000 / FLOOD.CHANGES_PER_SECOND)]);
    }
  }
  // Until the garbage collector has found its pace, any work makes a process grow.
  await change(5);
  // Memory is compared with its state after the warm-up. The keys of the warm-up still count
  // towards the key times.
  const { grown } = await measure(app, () => change(FLOOD.SECONDS));

  const ended = performance.now();
  await vga.flood(0xff);
  // Asks again until the whole canvas is white. No earlier value was 0xff, so only the last
  // picture can end the loop, and the time includes any pictures drawn before it.
  while (!(await isWhite(window)));
  const lastPicture = performance.now() - ended;
  // The machine must outlive the pending keys, because keyTime looks for them in its inputs.
  const keyTimes = await Promise.all(keys);
  await machine.stop();
  return {
    [`800 × 600 每秒全屏变化 20 次（${transport}）：按键到达（中位数）`]: ms(median(keyTimes), {
      atMost: 100,
    }),
    [`  其中最慢的一次（${transport}）`]: ms(Math.max(...keyTimes)),
    [`  主进程内存最多增长（${transport}）`]: figure(grown, 'MB'),
    [`  最后一幅画面（${transport}）`]: ms(lastPicture, { atMost: 1000 }),
  };
}

export async function run() {
  // Done before the app starts, so that the app does not compete for the processor.
  const decoding = decodingTime();
  const app = await openApp();
  const fleet = fleetOf(app.page);
  const node = await fleet.startNode(1);
  await app.page.evaluate(() => api.spiceOpen({ nodeId: '1', instanceName: 'vm' }));
  const { page } = await consoleWindowOf(app);
  const window = await stopObserving(app, page);
  // The awaits in this literal run one after another, so no two measurements overlap.
  const figures = {
    '1920 × 1080 噪声的 LZ 解码': ms(decoding, { atMost: 100 }),
    ...(await firstPictures(window, node)),
    ...(await flood(app, window, node, 'unix')),
    ...(await flood(app, window, node, 'tcp')),
  };
  await fleet.stop();
  await app.close();
  return figures;
}
