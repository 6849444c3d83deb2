import type { Socket } from 'node:net';
import { conversation } from './process';

/** Longer lines take QEMU disproportionately long. */
const MOST_PER_LINE = 128 * 1024;

const PCI = { ADDRESS_PORT: 0xcf8, DATA_PORT: 0xcfc, COMMAND: 4, PORTS_AND_MEMORY: 3 } as const;
/** Enabled, bus 0, slot 2. */
const GRAPHICS_CARD = 0x80001000;

/** Reads and writes a machine's ports and memory as its processor would, through QEMU's test protocol. */
export function busOn(socket: Socket) {
  const ask = conversation(socket, (line) => !line.startsWith('IRQ'));
  async function run(...words: (string | number)[]): Promise<string> {
    const answer = await ask(words.join(' '));
    if (!answer.startsWith('OK')) throw new Error(`${words[0]}: ${answer}`);
    return answer.slice('OK '.length);
  }

  return {
    run,
    readWord: async (address: number) => Number(await run('readl', address)),
    async write(address: number, bytes: Buffer): Promise<void> {
      for (let start = 0; start < bytes.length; start += MOST_PER_LINE) {
        const part = bytes.subarray(start, start + MOST_PER_LINE);
        await run('b64write', address + start, part.length, part.toString('base64'));
      }
    },
    /** Gives the graphics card's ranges their addresses, by register, as firmware does. */
    async placeCard(ranges: Record<number, number>): Promise<void> {
      for (const [register, value] of [...Object.entries(ranges), [PCI.COMMAND, PCI.PORTS_AND_MEMORY]]) {
        await run('outl', PCI.ADDRESS_PORT, GRAPHICS_CARD + Number(register));
        await run('outl', PCI.DATA_PORT, value!);
      }
    },
  };
}
