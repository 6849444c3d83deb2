import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { expect, onTestFinished, test } from 'vitest';
import { openApp } from './app';
import { connectConsole } from './console-window';
import { fleetOf } from './peers/fleet/in-application';
import { joinToScreen, SCREEN_PATH } from './peers/fleet/virt/screens';
import { startMachine } from './peers/qemu/machine';
import { driveVga } from './peers/qemu/vga';

/** A display of its own, with a keyboard and a mouse: only there is the pointer lock real. */
async function startDisplay() {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1920x1080x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void server.kill());
  const [number] = await once(server.stdout, 'data');
  const env = { DISPLAY: `:${String(number).trim()}` };
  const xdotool = (line: string) =>
    promisify(execFile)('xdotool', line.split(' '), { env: { ...process.env, ...env } });
  return { env, xdotool };
}

test('a click captures keyboard and mouse; Esc frees them and leaves nothing held in the machine', async () => {
  const { env, xdotool } = await startDisplay();
  const app = await openApp({ env });
  onTestFinished(async () => void (await app.close()));
  const fleet = fleetOf(app.page);
  onTestFinished(async () => void (await fleet.stop()));
  const machine = await startMachine();
  onTestFinished(machine.stop);
  await (await driveVga(machine)).setMode(640, 480);
  (await fleet.startNode(1)).talk(SCREEN_PATH, (socket) => joinToScreen(socket, machine.address));
  const window = await connectConsole(app, 1, 'vm', { realLock: true });
  await expect.poll(() => window.differenceFrom(machine)).toBe('');

  const isLocked = () => window.page.evaluate(() => !!document.pointerLockElement);
  const presses = () => machine.inputs.filter((input) => /^[+-]/.test(input));
  /** Just after Esc the lock is refused, so it may take several clicks. */
  async function captureAt(x: number, y: number) {
    const place = await window.screen.evaluate((canvas) => {
      const { left, top } = canvas.getBoundingClientRect();
      return {
        left: screenX + (outerWidth - innerWidth) / 2 + left,
        top: screenY + outerHeight - innerHeight + top,
      };
    });
    const click = () =>
      xdotool(`mousemove ${Math.round(place.left + x)} ${Math.round(place.top + y)} click 1`);
    await expect.poll(async () => (await isLocked()) || void (await click()), { interval: 500 }).toBe(true);
    await expect.poll(window.status).toBe('已连接');
  }

  await captureAt(320, 240);
  await xdotool('mousemove_relative 7 0');
  await expect.poll(() => machine.inputs).toContain('rel x 7');

  machine.inputs.length = 0;
  await xdotool('keydown Super_L');
  await expect.poll(presses).toEqual(['+meta_l']);
  await xdotool('keydown Shift_L mousedown 3');
  await expect.poll(presses).toEqual(['+meta_l', '+shift', '+right']);
  await xdotool('key Escape');
  await expect.poll(isLocked).toBe(false);
  await expect.poll(() => presses().slice(3)).toEqual(['-meta_l', '-shift', '-right']);
  await xdotool('keyup Super_L keyup Shift_L mouseup 3');

  await machine.wakeTablet();
  await captureAt(160, 120);
  const lastPosition = () => machine.inputs.filter((input) => input.startsWith('abs')).slice(-2);
  // Positions count once the server has changed its mode, and each click repeats the last.
  await expect.poll(() => xdotool('click 1').then(lastPosition)).toEqual(['abs x 8191', 'abs y 8191']);
  await xdotool('mousemove_relative 40 30');
  await expect.poll(lastPosition).toEqual(['abs x 10239', 'abs y 10239']);

  // Whatever refusal came before, Esc ends this capture too: only the Win key still passes.
  await xdotool('key Escape');
  await expect.poll(isLocked).toBe(false);
  await xdotool('key z key Super_R');
  await expect.poll(presses).toContain('-meta_r');
  expect(presses()).not.toContain('+z');

  await captureAt(160, 120);
  await machine.stop();
  await expect.poll(isLocked).toBe(false);
});
