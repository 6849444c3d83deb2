/** Received bytes. They stay in their chunks until they are taken, so each is copied once however small the chunks are. */
export class ByteQueue {
  #chunks: Buffer[] = [];
  #length = 0;

  push(chunk: Buffer): void {
    this.#chunks.push(chunk);
    this.#length += chunk.length;
  }

  /** Removes the first bytes and returns a copy of them; null while there are fewer. */
  take(size: number): Buffer | null {
    if (size > this.#length) return null;
    const taken = Buffer.allocUnsafe(size);
    let emptied = 0;
    for (let filled = 0; filled < size;) {
      const chunk = this.#chunks[emptied]!;
      const copied = chunk.copy(taken, filled);
      filled += copied;
      if (copied === chunk.length) emptied++;
      else this.#chunks[emptied] = chunk.subarray(copied);
    }
    this.#chunks.splice(0, emptied);
    this.#length -= size;
    return taken;
  }
}
