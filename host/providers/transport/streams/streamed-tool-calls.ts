export interface StreamedToolCall {
  readonly index: number;
  /** Under which the server sends its pieces; several calls can share one. */
  readonly serverIndex?: number;
  readonly id?: string;
  type?: string;
  name?: string;
  /** The JSON text of the arguments, as far as it has arrived. */
  readonly argsBuffer: string;
  /** What the server wants back with the call, such as the signature of the thought behind it. */
  extraContent?: Record<string, unknown>;
}

interface ArrivingCall extends StreamedToolCall {
  serverIndex?: number;
  id?: string;
  argsBuffer: string;
  nesting: JsonNesting;
}

/**
 * The tool calls of an arriving answer. Some answers have thousands, in as many pieces again, so no piece looks through
 * all of them, nor through all the arguments that came before it.
 */
export class StreamedToolCalls implements Iterable<StreamedToolCall> {
  readonly #calls: ArrivingCall[] = [];
  readonly #byIndex = new Map<number, ArrivingCall>();
  readonly #byId = new Map<string, ArrivingCall[]>();
  readonly #lastByServerIndex = new Map<number | undefined, ArrivingCall>();
  #nextIndex = 0;
  #argumentsLength = 0;

  get length(): number {
    return this.#calls.length;
  }

  /** Of all calls together. */
  get argumentsLength(): number {
    return this.#argumentsLength;
  }

  [Symbol.iterator](): Iterator<StreamedToolCall> {
    return this.#calls.values();
  }

  /** A new call; one that finds its place taken goes to the end. */
  add(index: number, serverIndex?: number): StreamedToolCall {
    const place = this.#byIndex.has(index) ? this.#nextIndex : index;
    const call: ArrivingCall = { index: place, serverIndex, argsBuffer: "", nesting: new JsonNesting() };
    this.#nextIndex = Math.max(this.#nextIndex, place + 1);
    this.#calls.push(call);
    this.#byIndex.set(place, call);
    this.#lastByServerIndex.set(serverIndex, call);
    return call;
  }

  at(index: number): StreamedToolCall | undefined {
    return this.#byIndex.get(index);
  }

  /** The last one of the server's index, or of all. */
  last(serverIndex?: number): StreamedToolCall | undefined {
    return serverIndex === undefined ? this.#calls.at(-1) : this.#lastByServerIndex.get(serverIndex);
  }

  /** The first one with the id, of the server's index or of all. */
  withId(id: string, serverIndex?: number): StreamedToolCall | undefined {
    return this.#byId.get(id)?.find((call) => serverIndex === undefined || call.serverIndex === serverIndex);
  }

  identify(call: StreamedToolCall, id: string): void {
    if (call.id === id) return;
    (call as ArrivingCall).id = id;
    this.#byId.set(id, [...(this.#byId.get(id) ?? []), call as ArrivingCall]);
  }

  appendArguments(call: StreamedToolCall, piece: string): void {
    const arriving = call as ArrivingCall;
    arriving.argsBuffer += piece;
    arriving.nesting.read(piece);
    this.#argumentsLength += piece.length;
  }

  replaceArguments(call: StreamedToolCall, text: string): void {
    const arriving = call as ArrivingCall;
    this.#argumentsLength -= arriving.argsBuffer.length;
    Object.assign(arriving, { argsBuffer: "", nesting: new JsonNesting() });
    this.appendArguments(call, text);
  }

  /** False as long as a bracket or text is open. Only what looks finished is worth parsing. */
  mayBeWhole(call: StreamedToolCall): boolean {
    return (call as ArrivingCall).nesting.isClosed;
  }
}

/** Follows a JSON text piece by piece. */
class JsonNesting {
  #depth = 0;
  #inText = false;
  #isEscaped = false;
  #hasBegun = false;

  get isClosed(): boolean {
    return this.#hasBegun && this.#depth === 0 && !this.#inText;
  }

  read(piece: string): void {
    for (let position = 0; position < piece.length; position++) {
      const character = piece[position];
      if (this.#isEscaped) this.#isEscaped = false;
      else if (this.#inText && character === "\\") this.#isEscaped = true;
      else if (character === '"') this.#inText = !this.#inText;
      else if (this.#inText) continue;
      else if (character === "{" || character === "[") {
        this.#hasBegun = true;
        this.#depth++;
      } else if (character === "}" || character === "]") this.#depth--;
    }
  }
}
