import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { busOn } from './bus';
import { runQemu, type Transport } from './process';

const HALT = 0xf4;
const FIRMWARE_SIZE = 64 * 1024;

/** `input_event_key_qcode con -1, key qcode a, down 1`, `input_event_rel con -1, axis x, value 5` */
const INPUT_EVENT = /input_event_(\w+) con -?\d+, (?:key qcode|button|axis) (\S+), \w+ (\S+)/;

export interface MachineOptions {
  transport?: Transport;
  /** `driveVga` or `driveQxl` goes with it. */
  card?: 'std' | 'qxl';
}

export interface Screendump {
  width: number;
  height: number;
  /** Red, green, blue, top row first. */
  rgb: Buffer;
}

export type Machine = Awaited<ReturnType<typeof startMachine>>;

function inputOf(line: string): string | undefined {
  const [, kind, name, value] = INPUT_EVENT.exec(line) ?? [];
  if (kind === 'rel' || kind === 'abs') return `${kind} ${name} ${Number(value)}`;
  return kind && `${value === '1' ? '+' : '-'}${name}`;
}

/** A real QEMU whose processor is halted: the test plays the guest. */
export async function startMachine({ transport = 'unix', card = 'std' }: MachineOptions = {}) {
  const qemu = await runQemu(transport, (folder) => {
    writeFileSync(join(folder, 'firmware'), Buffer.alloc(FIRMWARE_SIZE, HALT));
    return [
      ...['-bios', join(folder, 'firmware'), '-vga', card, '-device', 'virtio-tablet-pci'],
      ...['-qtest', `unix:${join(folder, 'bus')},server=on,wait=off`, '-qtest-log', 'none'],
      ...['-trace', 'input_event_*'],
    ];
  });
  /** What has arrived: `+a` and `-a` for keys, `+left` for buttons, `rel x 5`, `abs y 16383` of 32767. */
  const inputs: string[] = [];
  qemu.output.on('line', (line) => {
    const input = inputOf(line);
    if (input) inputs.push(input);
  });
  const command = (line: string) => qemu.monitor('human-monitor-command', { 'command-line': line });

  return {
    address: qemu.address,
    stop: qemu.stop,
    bus: busOn(await qemu.dial('bus')),
    inputs,
    /** As a guest's driver does. The server then supports client mode. */
    async wakeTablet(): Promise<void> {
      const [, index] = /#(\d+): .*Tablet/.exec(String(await command('info mice')))!;
      await command(`mouse_set ${index}`);
    },
    /** The true screen, without the pointer. */
    async screendump(): Promise<Screendump> {
      const filename = join(qemu.folder, 'screen.ppm');
      await qemu.monitor('screendump', { filename });
      const file = readFileSync(filename);
      const [header, width, height] = /^P6\s(\d+)\s(\d+)\s255\s/.exec(file.toString('latin1', 0, 32))!;
      return { width: Number(width), height: Number(height), rgb: file.subarray(header.length) };
    },
  };
}
