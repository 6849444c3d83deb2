import type { FileHandle } from 'node:fs/promises';

/** Reads an open file from its start, up to its end or to so many bytes. */
export async function* readPieces(file: FileHandle, pieceSize: number, most = Infinity) {
  for (let position = 0; position < most;) {
    const piece = Buffer.allocUnsafe(Math.min(pieceSize, most - position));
    const { bytesRead } = await file.read(piece, 0, piece.length, position);
    if (!bytesRead) return;
    position += bytesRead;
    yield piece.subarray(0, bytesRead);
  }
}

/** Exactly the announced bytes: an HTTP server waits for them, and takes more for the next request. */
export async function* readExactly(file: FileHandle, pieceSize: number, size: number) {
  let read = 0;
  for await (const piece of readPieces(file, pieceSize, size)) {
    read += piece.length;
    yield piece;
  }
  if (read < size) throw new Error('文件在上传期间变短了');
}
