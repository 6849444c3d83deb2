import { i32, pack, u32, u64 } from '../../../main/spice/writer';
import type { Machine } from './machine';

/** The card's memory, its second memory, its ROM and its ports. */
const [RAM, VRAM, ROM, PORTS] = [0xe0000000, 0xe8000000, 0xf0000000, 0xc000];
const RAM_SIZE = 64 * 1024 * 1024;
/** The screen lies below it. */
const HEAP = 16 * 1024 * 1024;

const PORT = {
  NOTIFY_COMMAND: 0,
  NOTIFY_CURSOR: 1,
  RESET: 5,
  ADD_MEMORY_SLOT: 8,
  CREATE_PRIMARY: 12,
} as const;
const ROM_HEADER_OFFSET = 0x2c;
const HEADER = { COMMAND_RING: 4108, CURSOR_RING: 4640, MEMORY_SLOT: 5276, CREATE_SURFACE: 5292 } as const;
const RING = { PRODUCED: 4, CONSUMED: 12, ITEMS: 20, ITEM_SIZE: 16, LENGTH: 32 } as const;

export const COMMAND = { DRAW: 1, CURSOR: 3, SURFACE: 5 } as const;
export const SURFACE_FORMAT_XRGB = 32;

/** Memory and command rings of the QXL card, whose screen gets this size. */
export async function openQxlCard({ bus }: Machine, width: number, height: number) {
  const signal = (port: number) => bus.run('outb', PORTS + port, 0);
  await bus.placeCard({ 0x10: RAM, 0x14: VRAM, 0x18: ROM, 0x1c: PORTS });
  const header = RAM + (await bus.readWord(ROM + ROM_HEADER_OFFSET));
  await signal(PORT.RESET);
  await bus.write(header + HEADER.MEMORY_SLOT, pack(u64(RAM), u64(RAM + RAM_SIZE)));
  await signal(PORT.ADD_MEMORY_SLOT);
  await bus.write(
    header + HEADER.CREATE_SURFACE,
    pack(
      ...[u32(width), u32(height), i32(4 * width), u32(SURFACE_FORMAT_XRGB)],
      u32(0), // position
      u32(1), // allows client mode
      u32(0), // flags
      u32(0), // type
      u64(0), // where its pixels are
    ),
  );
  await signal(PORT.CREATE_PRIMARY);

  let used = HEAP;
  let unwritten: Buffer[] = [];

  /** Returns the address that a command names the bytes by. Nothing is ever freed. */
  function store(...fields: Buffer[]): Buffer {
    const address = u64(used);
    const bytes = pack(...fields);
    const aligned = Buffer.concat([bytes], Math.ceil(bytes.length / 8) * 8);
    unwritten.push(aligned);
    used += aligned.length;
    return address;
  }

  async function submit(type: number, ...fields: Buffer[]): Promise<void> {
    // The card finds a command that it is done with by this id.
    const command = store(u64(used), ...fields, Buffer.alloc(128));
    const bytes = pack(...unwritten);
    unwritten = [];
    await bus.write(RAM + used - bytes.length, bytes);

    const isCursor = type === COMMAND.CURSOR;
    const ring = header + (isCursor ? HEADER.CURSOR_RING : HEADER.COMMAND_RING);
    const count = await bus.readWord(ring + RING.PRODUCED);
    await bus.write(ring + RING.ITEMS + RING.ITEM_SIZE * (count % RING.LENGTH), pack(command, u64(type)));
    await bus.write(ring + RING.PRODUCED, u32(count + 1));
    await signal(isCursor ? PORT.NOTIFY_CURSOR : PORT.NOTIFY_COMMAND);
    while ((await bus.readWord(ring + RING.CONSUMED)) <= count);
  }

  return { store, submit };
}
