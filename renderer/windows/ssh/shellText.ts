import { TERM_DATA_MAX_BYTES } from '@bridge/ssh-term';

/** No UTF-16 unit takes more than three bytes of UTF-8. */
const PIECE_LENGTH = Math.floor(TERM_DATA_MAX_BYTES / 3);

/** Input in pieces that the main process accepts, cut between characters. */
export function* splitInput(text: string): Generator<string> {
  for (let start = 0; start < text.length;) {
    let end = start + PIECE_LENGTH;
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end--;
    yield text.slice(start, end);
    start = end;
  }
}

function bytesOf(base64: string): Uint8Array {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  // Many times faster than `Uint8Array.from`, which counts in a flood.
  for (let index = 0; index < bytes.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

/** Turns the pieces of one session's output into text; a character that is cut between two comes whole. */
export function outputDecoder(): (base64: string) => string {
  const decoder = new TextDecoder();
  return (base64) => decoder.decode(bytesOf(base64), { stream: true });
}
