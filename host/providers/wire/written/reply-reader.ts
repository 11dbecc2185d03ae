// Tells the answer in a model's text from what its server should have taken out: the thinking, and tool calls in the
// markup of the model's own template. It reads piece by piece, so that the user never sees either as the answer.

type Mode = "text" | "thinking" | "calls";

export interface ReplyListener {
  onTextDelta?(text: string): void;
  onReasoningDelta?(text: string): void;
  /** What was told as the answer so far was thinking that began without a tag. */
  onTextWithdrawn?(): void;
}

const token =
  /(?<opened><(?:think|thought|seed:think)>|\[THINK\])|(?<closed><\/(?:think|thought|seed:think)>|\[\/THINK\])|(?<calls><(?:tool_calls?>|function_calls?>|function=|invoke name=|minimax:tool_call>|[|｜](?:tool|python_tag|DSML)|\|channel\|>commentary to=)|\[TOOL_CALLS\])|(?<code>```|`)|\n/gi;

/** An end of the text that may be the beginning of a token. */
const unfinishedToken = /(?:<[^<>\n]{0,40}(?:>comm[a-z ]*)?|\[[a-z_/]{0,12}|`{1,2})$/i;

/** An answer that begins so may be nothing but a call. */
const jsonCall = /^\s*(?:```(?:json)?\s*)?(?:\[\s*)?\{\s*"(?:name|tool|tool_name|type|function)"/;
const unfinishedJsonCall = /^\s*(?:`{1,3}(?:j|js|jso|json)?\s*)?(?:\[\s*)?(?:\{\s*(?:"\w*)?)?$/;

/** A token behind one of these is only mentioned. */
const quotes = ["'", '"', "\u201c", "\u300c"];

/** Tokens are short, and a whole answer can be long. */
function unfinishedAt(piece: string): number {
  const end = piece.slice(-60);
  const found = end.search(unfinishedToken);
  return found < 0 ? -1 : piece.length - end.length + found;
}

export class ReplyReader {
  text = "";
  thoughts = "";
  /** From the first markup of a tool call on, all that came. */
  calls = "";
  readonly #listener: ReplyListener;
  #mode: Mode = "text";
  #waiting = "";
  /** The mark that ends the code in which the text is. */
  #code = "";
  #isAtLineStart = true;
  /** The text begins like JSON. */
  #isDocument = false;

  constructor(listener: ReplyListener = {}) {
    this.#listener = listener;
  }

  push(piece: string): void {
    this.#read(this.#waiting + piece, false);
  }

  end(): this {
    this.#read(this.#waiting, true);
    return this;
  }

  #read(piece: string, isLast: boolean): void {
    let rest = piece;
    do {
      this.#waiting = "";
      rest = this.#readToTurn(rest, isLast);
    } while (rest);
  }

  /** Reads until thinking or a call begins or thinking ends, and returns what follows there. */
  #readToTurn(arrived: string, isLast: boolean): string {
    const isBeginning = this.#mode === "text" && !this.text;
    // Some models begin with blank lines without end.
    const piece = isBeginning ? arrived.trimStart() : arrived;
    if (isBeginning && jsonCall.test(piece)) this.#mode = "calls";
    const doubtful = isBeginning && unfinishedJsonCall.test(piece) ? 0 : unfinishedAt(piece);
    const end = isLast || doubtful < 0 || this.#mode === "calls" ? piece.length : doubtful;
    const ready = piece.slice(0, end);
    for (const match of this.#mode === "calls" ? [] : ready.matchAll(token)) {
      const before = ready.slice(0, match.index);
      const mode = this.#modeAfter(match, before);
      if (!mode) continue;
      this.#take(before);
      if (match.groups?.closed && this.#mode === "text") this.#withdrawText();
      this.#mode = mode;
      this.#isAtLineStart = true;
      return piece.slice(match.index + (mode === "calls" ? 0 : match[0].length));
    }
    this.#take(ready);
    this.#waiting = piece.slice(end);
    return "";
  }

  /** Null when the token stands for itself, as it does in code. */
  #modeAfter({ 0: found, groups = {} }: RegExpExecArray, before: string): Mode | null {
    const { opened, closed, calls, code } = groups;
    if (this.#mode === "thinking") return closed ? "text" : null;
    // The strings of a JSON document can hold anything.
    if (this.#isDocument || (!this.text && /^[[{]/.test(before))) return null;
    if (code && (!this.#code || this.#code === code)) this.#code = this.#code ? "" : code;
    if (found === "\n" && this.#code === "`") this.#code = "";
    if (this.#code || quotes.includes(before.slice(-1) || " ")) return null;
    if (calls) return "calls";
    if (opened) return this.#endsAtLineStart(before) ? "thinking" : null;
    return closed && !this.thoughts ? "text" : null;
  }

  #take(piece: string): void {
    if (this.#mode === "calls") {
      this.calls += piece;
    } else if (this.#mode === "thinking") {
      this.thoughts += piece;
      if (piece) this.#listener.onReasoningDelta?.(piece);
    } else {
      this.#isAtLineStart = this.#endsAtLineStart(piece);
      const shown = this.text ? piece : piece.trimStart();
      if (!this.text) this.#isDocument = /^[[{]/.test(shown);
      this.text += shown;
      if (shown) this.#listener.onTextDelta?.(shown);
    }
  }

  #endsAtLineStart(piece: string): boolean {
    const line = piece.lastIndexOf("\n");
    return (line >= 0 || this.#isAtLineStart) && piece.slice(line + 1).trim() === "";
  }

  #withdrawText(): void {
    this.thoughts = this.text;
    this.text = "";
    this.#listener.onTextWithdrawn?.();
    this.#listener.onReasoningDelta?.(this.thoughts);
  }
}
