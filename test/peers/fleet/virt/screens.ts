import { connect, type NetConnectOpts } from 'node:net';
import type { WebSocket } from 'ws';
import { runQemu } from '../../qemu/process';
import type { Family } from '../routes';
import { isMachine, isRunning } from './host';

export const SCREEN_PATH = '/virt/instances/:name/vnc/ws';

/** Joins a WebSocket to a SPICE server as an agent does, in frames of at most this size. */
export function joinToScreen(socket: WebSocket, server: NetConnectOpts, frameSize = 64 * 1024): void {
  const screen = connect(server).setNoDelay();
  screen.on('data', (bytes) => {
    let start = 0;
    for (; start + frameSize < bytes.length; start += frameSize)
      socket.send(bytes.subarray(start, start + frameSize));
    // A console that rests makes the server rest.
    screen.pause();
    socket.send(bytes.subarray(start), () => screen.resume());
  });
  // "close" follows.
  screen.on('error', () => {});
  screen.on('close', () => socket.close());
  socket.on('message', (bytes: Buffer) => screen.write(bytes));
  socket.on('close', () => screen.destroy());
}

/** Without a disk it boots into its network card's firmware, whose command line (Ctrl-B) takes keys. */
const MACHINE = ['-vga', 'std', '-nic', 'user,model=e1000,restrict=on'];
const NO_QEMU = '模拟节点的图形控制台需要 QEMU（Debian 软件包 qemu-system-x86）';

/** A running virtual machine's screen is that of a real QEMU, which lives as long as the console's session. */
export const virtScreens: Family = ({ talk, virt }) => {
  const sessions = new Map<string, Promise<NetConnectOpts | undefined>>();

  async function startScreen(main: WebSocket, isStillRunning: () => boolean) {
    const closed = new Promise((resolve) => main.once('close', resolve));
    const qemu = await runQemu('unix', () => MACHINE).catch((error) =>
      console.warn(`${NO_QEMU}：${error.message}`),
    );
    if (!qemu) return;
    const watch = setInterval(() => isStillRunning() || main.close(), 200);
    void closed.then(() => {
      clearInterval(watch);
      return qemu.stop();
    });
    return qemu.address;
  }

  talk(SCREEN_PATH, async (socket, { params, query }) => {
    const instance = virt.all().find(({ name }) => name === params.name);
    if (!instance || !isMachine(instance) || !isRunning(instance)) return socket.close();
    const startedAt = instance.last_used_at;
    const isStillRunning = () =>
      virt.all().includes(instance) && isRunning(instance) && instance.last_used_at === startedAt;

    const session = query.get('session') ?? '';
    if (!sessions.has(session)) sessions.set(session, startScreen(socket, isStillRunning));
    socket.pause();
    const address = await sessions.get(session);
    if (address) joinToScreen(socket, address);
    else socket.close();
    socket.resume();
  });
};
