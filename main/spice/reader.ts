export interface Point {
  x: number;
  y: number;
}

/** Bottom and right are exclusive. */
export interface Area {
  top: number;
  left: number;
  bottom: number;
  right: number;
}

/** Coordinates of paths have 28 bits before the point and 4 after it. */
const FIXED_POINT_ONE = 16;

/** Reads the little-endian fields of a message in turn, and throws for one that lies beyond its end. */
export class Reader {
  readonly #body: Buffer;
  #position: number;

  constructor(body: Buffer, position = 0) {
    this.#body = body;
    this.#position = position;
  }

  get remaining(): number {
    return Math.max(0, this.#body.length - this.#position);
  }

  /** Returns where the field begins. */
  #advance(size: number): number {
    const start = this.#position;
    if (size > this.remaining)
      throw new Error(`消息过短: 偏移 ${start} 处需要 ${size} 字节，消息共 ${this.#body.length} 字节`);
    this.#position += size;
    return start;
  }

  u8(): number {
    return this.#body.readUInt8(this.#advance(1));
  }

  u16(): number {
    return this.#body.readUInt16LE(this.#advance(2));
  }

  i16(): number {
    return this.#body.readInt16LE(this.#advance(2));
  }

  u32(): number {
    return this.#body.readUInt32LE(this.#advance(4));
  }

  i32(): number {
    return this.#body.readInt32LE(this.#advance(4));
  }

  u64(): bigint {
    return this.#body.readBigUInt64LE(this.#advance(8));
  }

  rect(): Area {
    return { top: this.i32(), left: this.i32(), bottom: this.i32(), right: this.i32() };
  }

  point(): Point {
    return { x: this.i32(), y: this.i32() };
  }

  point16(): Point {
    return { x: this.i16(), y: this.i16() };
  }

  pointFix(): Point {
    return { x: this.i32() / FIXED_POINT_ONE, y: this.i32() / FIXED_POINT_ONE };
  }

  /** Nothing is set aside for `count`, which a malformed message may give as four billion. */
  list<Item>(count: number, readItem: () => Item): Item[] {
    const items: Item[] = [];
    while (items.length < count) items.push(readItem());
    return items;
  }

  skip(size: number): void {
    this.#position += size;
  }

  /** The next bytes, not copied. */
  bytes(size: number): Buffer {
    return this.#body.subarray(this.#advance(size), this.#position);
  }

  /** The same, but fewer where the message ends first. */
  raw(size: number): Buffer {
    return this.#body.subarray(this.#position, (this.#position += size));
  }

  /** A second reader, for a structure that a field points to. Offsets count from the start of the message. */
  at(offset: number): Reader {
    return new Reader(this.#body, offset);
  }
}
