/** Splits what a browser writes to its DevTools pipe into messages, each of which ends with a NUL byte. */
export class PipeFrames {
  #unfinished: Buffer[] = [];
  #bufferedBytes = 0;

  get bufferedBytes(): number {
    return this.#bufferedBytes;
  }

  /** Returns the messages that the chunk completes. A screenshot arrives in hundreds of chunks, which are joined once. */
  push(chunk: Buffer): string[] {
    const frames: string[] = [];
    let rest = chunk;
    for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
      frames.push(Buffer.concat([...this.#unfinished, rest.subarray(0, end)]).toString());
      this.#unfinished = [];
      this.#bufferedBytes = 0;
      rest = rest.subarray(end + 1);
    }
    this.#unfinished.push(rest);
    this.#bufferedBytes += rest.length;
    return frames;
  }
}
