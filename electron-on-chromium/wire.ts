// One message between a page and the main process: the length of the head, the head as JSON, then the byte arrays.
// Values arrive as structured clones, as they do in Electron, save that nothing may contain itself.

type Path = (string | number)[];
type Kind = 'undefined' | 'number' | 'bigint' | 'Date' | 'Map' | 'Set' | 'Error' | 'bytes' | 'text';
interface Head {
  value: unknown;
  /** What JSON cannot say, innermost first: where it stands, and what has to be made of the value found there. */
  specials: [Path, Kind][];
  sizes: number[];
}

const LENGTH_BYTES = 4;
/** Characters from which on a text travels beside the head: as JSON it would take several times as long. */
const LONG_TEXT = 16 * 1024;

/** Whether a value needs no copy, which takes several times as long for a large list as its JSON. */
function isJson(value: unknown): boolean {
  if (typeof value === 'string') return value.length <= LONG_TEXT;
  if (typeof value === 'number') return Number.isFinite(value);
  if (value === null || typeof value !== 'object') return value === null || typeof value === 'boolean';
  if (Array.isArray(value)) return value.every(isJson);
  return Object.getPrototypeOf(value) === Object.prototype && Object.values(value).every(isJson);
}

export function encode(message: unknown): Uint8Array<ArrayBuffer> {
  const specials: [Path, Kind][] = [];
  const bytes: Uint8Array[] = [];
  const path: Path = [];

  function special(kind: Kind, value: unknown) {
    specials.push([[...path], kind]);
    return value;
  }
  function plainAt(key: string | number, value: unknown) {
    path.push(key);
    const plain = toPlain(value);
    path.pop();
    return plain;
  }
  const plainList = (list: unknown[]) => list.map((item, index) => plainAt(index, item));

  function toPlain(value: unknown): unknown {
    // Half a character can only be told in JSON.
    if (typeof value === 'string' && value.length > LONG_TEXT && value.isWellFormed())
      return special('text', bytes.push(new TextEncoder().encode(value)) - 1);
    if (value === null || typeof value === 'string' || isJson(value)) return value;
    if (typeof value === 'number') return special('number', String(value));
    if (value === undefined) return special('undefined', null);
    if (typeof value === 'bigint') return special('bigint', String(value));
    if (typeof value !== 'object') throw new Error('An object could not be cloned.');
    if (Array.isArray(value)) return plainList(value);
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      bytes.push(bytesOf(value));
      return special('bytes', [bytes.length - 1, Reflect.get(value, Symbol.toStringTag)]);
    }
    if (value instanceof Date) return special('Date', value.getTime());
    if (value instanceof Map) return special('Map', plainList([...value]));
    if (value instanceof Set) return special('Set', plainList([...value]));
    if (value instanceof Error) return special('Error', [value.name, value.message, value.stack]);
    // In an ordinary object, a member named __proto__ would set the prototype.
    const plain: Record<string, unknown> = Object.create(null);
    for (const key of Object.keys(value)) plain[key] = plainAt(key, (value as Record<string, unknown>)[key]);
    return plain;
  }

  const value = toPlain(message);
  const sizes = bytes.map((part) => part.length);
  const head = new TextEncoder().encode(JSON.stringify({ value, specials, sizes } satisfies Head));
  return joined(head, bytes);
}

export function decode(message: Uint8Array): unknown {
  const headEnd = LENGTH_BYTES + new DataView(message.buffer, message.byteOffset).getUint32(0);
  const head: Head = JSON.parse(new TextDecoder().decode(message.subarray(LENGTH_BYTES, headEnd)));
  let start = headEnd;
  // Copies, since the receiver may keep one array for long and a typed array has to start at a multiple of its size.
  const bytes = head.sizes.map((size) => new Uint8Array(message.subarray(start, (start += size))).buffer);
  for (const [path, kind] of head.specials) {
    let holder = head as unknown as Record<string | number, unknown>;
    let key: string | number = 'value';
    for (const step of path) {
      holder = holder[key] as typeof holder;
      key = step;
      // An inherited member would lead to a prototype that all objects share.
      if (!Object.hasOwn(holder, key)) throw new Error('A message could not be decoded.');
    }
    holder[key] = fromPlain(kind, holder[key], bytes);
  }
  return head.value;
}

function fromPlain(kind: Kind, plain: unknown, bytes: ArrayBuffer[]): unknown {
  switch (kind) {
    case 'undefined':
      return undefined;
    case 'number':
      return Number(plain);
    case 'bigint':
      return BigInt(plain as string);
    case 'Date':
      return new Date(plain === null ? NaN : (plain as number));
    case 'Map':
      return new Map(plain as [unknown, unknown][]);
    case 'Set':
      return new Set(plain as unknown[]);
    case 'Error': {
      const [name, message, stack] = plain as string[];
      return Object.assign(new Error(message), { name, stack });
    }
    case 'text':
      return new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes[plain as number]);
    case 'bytes': {
      const [index, type] = plain as [number, 'ArrayBuffer' | 'Uint8Array'];
      return type === 'ArrayBuffer' ? bytes[index] : new globalThis[type](bytes[index]!);
    }
  }
}

function bytesOf(value: ArrayBuffer | ArrayBufferView): Uint8Array {
  return value instanceof ArrayBuffer
    ? new Uint8Array(value)
    : new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
}

function joined(head: Uint8Array, bytes: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const parts = [head, ...bytes];
  const message = new Uint8Array(LENGTH_BYTES + parts.reduce((sum, part) => sum + part.length, 0));
  new DataView(message.buffer).setUint32(0, head.length);
  let start = LENGTH_BYTES;
  for (const part of parts) {
    message.set(part, start);
    start += part.length;
  }
  return message;
}
