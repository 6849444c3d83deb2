function field(size: number, write: (bytes: Buffer) => void): Buffer {
  const bytes = Buffer.alloc(size);
  write(bytes);
  return bytes;
}

/** Little-endian fields. Each throws for a value outside its range. */
export const u8 = (value: number) => field(1, (bytes) => bytes.writeUInt8(value));
export const u16 = (value: number) => field(2, (bytes) => bytes.writeUInt16LE(value));
export const u32 = (value: number) => field(4, (bytes) => bytes.writeUInt32LE(value));
export const i32 = (value: number) => field(4, (bytes) => bytes.writeInt32LE(value));
export const u64 = (value: number) => field(8, (bytes) => bytes.writeBigUInt64LE(BigInt(value)));

export const pack = (...fields: Uint8Array[]) => Buffer.concat(fields);
