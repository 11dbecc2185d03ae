const escapes: Readonly<Record<string, string>> = { n: "\n", t: "\t", r: "\r", b: "\b", f: "\f" };

/**
 * Reads the text of one field out of a JSON object that arrives in pieces cut anywhere. Each character is read once.
 *
 * The field may stand at any depth; its first appearance counts.
 */
export class StreamingJsonStringField {
  /** The decoded text so far. */
  value = "";

  readonly #key: string;
  #state: "seeking" | "colon" | "opening" | "reading" | "done" = "seeking";
  /** The end of what was searched, since the key may be cut. */
  #searched = "";
  /** What has followed a backslash so far. */
  #escape: string | null = null;

  constructor(name: string) {
    this.#key = `"${name}"`;
  }

  /** True once the value has begun, or has turned out to be no text. */
  get started(): boolean {
    return this.#state === "reading" || this.#state === "done";
  }

  get done(): boolean {
    return this.#state === "done";
  }

  push(chunk: string): void {
    let at = 0;
    if (this.#state === "seeking") at = this.#findKey(chunk);
    if (this.#state === "colon") at = this.#findColon(chunk, at);
    if (this.#state === "opening") at = this.#openValue(chunk, at);
    if (this.#state === "reading") this.#read(chunk, at);
  }

  #findKey(chunk: string): number {
    const text = this.#searched + chunk;
    const found = text.indexOf(this.#key);
    if (found < 0) {
      this.#searched = text.slice(1 - this.#key.length);
      return chunk.length;
    }
    this.#state = "colon";
    return found + this.#key.length - this.#searched.length;
  }

  #findColon(chunk: string, from: number): number {
    const colon = chunk.indexOf(":", from);
    if (colon < 0) return chunk.length;
    this.#state = "opening";
    return colon + 1;
  }

  #openValue(chunk: string, from: number): number {
    let at = from;
    while (at < chunk.length && /\s/.test(chunk.charAt(at))) at++;
    if (at < chunk.length) this.#state = chunk[at] === '"' ? "reading" : "done";
    return at + 1;
  }

  #read(chunk: string, from: number): void {
    let at = from;
    while (at < chunk.length) {
      if (this.#escape !== null) {
        this.#continueEscape(chunk.charAt(at++));
        continue;
      }
      let end = at;
      while (end < chunk.length && chunk[end] !== '"' && chunk[end] !== "\\") end++;
      this.value += chunk.slice(at, end);
      if (chunk[end] === '"') {
        this.#state = "done";
        return;
      }
      if (chunk[end] === "\\") this.#escape = "";
      at = end + 1;
    }
  }

  #continueEscape(character: string): void {
    const code = this.#escape + character;
    const isOpen = code.startsWith("u") && code.length < 5;
    this.#escape = isOpen ? code : null;
    if (!isOpen) this.value += code.startsWith("u") ? codeUnit(code.slice(1)) : (escapes[code] ?? code);
  }
}

/** One half of a character outside the basic plane comes as a code unit of its own. */
function codeUnit(digits: string): string {
  return /^[\da-f]{4}$/i.test(digits) ? String.fromCharCode(Number.parseInt(digits, 16)) : "\ufffd";
}
