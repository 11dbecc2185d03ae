import { textStart } from "../cut-text.ts";

const MAX_OUTPUT_LENGTH = 32 * 1024 * 1024;

/** Collects a stream's text up to a limit, so that a runaway program can't fill the memory. */
export class OutputBuffer {
  readonly #limit: number;
  #kept = "";
  #dropped = 0;

  constructor(limit = MAX_OUTPUT_LENGTH) {
    this.#limit = limit;
  }

  get isFull(): boolean {
    return this.#dropped > 0;
  }

  get text(): string {
    if (!this.isFull) return this.#kept;
    return `${this.#kept}\n[Output limit reached: ${this.#dropped} further characters were dropped.]`;
  }

  append(text: string): void {
    const kept = this.isFull ? "" : textStart(text, this.#limit - this.#kept.length);
    this.#kept += kept;
    this.#dropped += text.length - kept.length;
  }
}
