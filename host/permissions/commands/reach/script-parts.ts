// A script taken apart into its commands, grouped as the shell runs them.
import { words } from "../../../../shared/text/words.ts";
import { endOfQuoted, innerScripts, scriptsInDocument } from "./quoted-text.ts";

export type Part = Command | Group;

export interface Command {
  /** With its quotes, and without its here-documents. Empty where a loop or a group is given one. */
  text: string;
  documents: string[];
  takesDocument: boolean;
  /** The scripts inside it, such as "$(pwd)": they run first, each in a shell of its own. */
  inner: string[];
  /** The operator between it and the part before, such as "&&"; ";;" also for the next branch of a choice. */
  before: string;
}

export interface Group {
  /** Of a choice only one branch runs, or none. */
  kind: "subshell" | "loop" | "choice" | "function" | "block";
  /** What a function is called by. */
  name?: string;
  parts: Part[];
  before: string;
}

const groups = new Map<string, { kind: Group["kind"]; end: string }>([
  ["(", { kind: "subshell", end: ")" }],
  ["{", { kind: "block", end: "}" }],
  ["if", { kind: "choice", end: "fi" }],
  ["case", { kind: "choice", end: "esac" }],
  ...words("while until for select repeat").map((word) => [word, { kind: "loop", end: "done" }] as const),
]);
const ends = new Set([...groups.values()].map(({ end }) => end));
const connectors = new Set(words("then else elif do ! time"));
const branches = new Set(words("else elif"));
/** What stands behind them on the line is no command, so they stay with it: "for name in a b". */
const heads = new Set(words("case for select repeat"));
const definition = /^(?:function\s+([^\s(){]+)\s*(?:\(\s*\))?|([^\s()=$]+)\s*\(\s*\))\s*/;

const deepestGroups = 40;

export function scriptParts(source: string): Part[] {
  const root: Part[] = [];
  const open: { end: string; parts: Part[] }[] = [];
  let name: string | undefined;
  const add = (part: Part) => void (open.at(-1)?.parts ?? root).push(part);
  const enter = ({ kind, end }: { kind: Group["kind"]; end: string }, before: string) => {
    if (open.length >= deepestGroups) return;
    const group: Group =
      name === undefined ? { kind, parts: [], before } : { kind: "function", name, parts: [], before };
    name = undefined;
    add(group);
    open.push({ end, parts: group.parts });
  };
  const leave = (end: string) => {
    // Behind the pattern of a branch, a bracket closes nothing.
    const index = open.findLastIndex((group) => group.end === end || (end === ")" && group.end === "esac"));
    if (open[index]?.end === end) open.length = index;
  };

  for (const piece of new ScriptReader(source).pieces()) {
    let text = piece.text.trim();
    let { before } = piece;
    for (;;) {
      const [head, named, plain] = definition.exec(text) ?? [];
      const [word = ""] = head === undefined ? (/^(?:[()]|[^\s()]+)/.exec(text) ?? []) : [head];
      const group = groups.get(word);
      if (head !== undefined) name = named ?? plain;
      else if (group) {
        enter(group, before);
        before = "";
      } else if (ends.has(word)) leave(word);
      else if (!connectors.has(word)) break;
      if (branches.has(word)) before = ";;";
      if (heads.has(word)) break;
      text = text.slice(word.length).trimStart();
    }
    if (text !== "" || piece.inner.length > 0 || piece.takesDocument) add({ ...piece, text, before });
  }
  return root;
}

interface AwaitedDocument {
  end: string;
  isLiteral: boolean;
  command: Command;
}

const separator = /\n|&&|\|[|&]?|;+[&|]?|&(?!>)|[()]/y;
const documentSign = /<<(?!<)-?[ \t]*((?:'[^'\n]*'|"[^"\n]*"|\\.|[^\s;&|<>()'"`\\])+)/y;
const arithmetic = /\(\([^;|&()\n]*\)\)/y;
const plainText = /<<<|[ \t\r]+|[^\s;&|()<>'"`\\$#]+/y;
/** To read a longer text at each bracket would take ever longer. */
const longestKeywords = 200;
const beforeGroup =
  /^\s*(?:function\s+[^\s()]+\s*(?:\(\s*\))?\s*|[^\s()=$]+\s*\(\s*\)\s*)?(?:(?:if|then|else|elif|while|until|do|!|time|\{)\s+)*$/;

/** Reads up to each operator. A bracket that opens or closes a group is a piece of its own. */
class ScriptReader {
  readonly #source: string;
  #position = 0;
  #command = newCommand();
  #awaited: AwaitedDocument[] = [];

  constructor(source: string) {
    this.#source = source;
  }

  *pieces(): Generator<Command> {
    while (this.#position < this.#source.length) {
      const operator = this.#readOperator();
      if (operator === null) {
        this.#readWord();
        continue;
      }
      const isEmpty = this.#command.text.trim() === "" && !this.#command.takesDocument;
      if (!isEmpty) yield this.#command;
      const isBracket = operator === "(" || operator === ")";
      const before = isEmpty ? this.#command.before : "";
      if (isBracket) yield { ...newCommand(), text: operator, before };
      // A line may end behind an operator.
      this.#command = newCommand(isBracket ? "" : before === "" || operator.startsWith(";;") ? operator : before);
      if (operator === "\n") this.#readDocuments();
    }
    yield this.#command;
  }

  /** Whether there are only keywords so far, so that a bracket opens a group. */
  get #isAtStart(): boolean {
    const { text } = this.#command;
    return text.length < longestKeywords && beforeGroup.test(text);
  }

  #match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.#position;
    const match = pattern.exec(this.#source);
    if (match) this.#position += match[0].length;
    return match;
  }

  #readOperator(): string | null {
    const start = this.#position;
    arithmetic.lastIndex = start;
    const isArithmetic = arithmetic.test(this.#source);
    const [operator] = this.#match(separator) ?? [];
    // As in "2>&1", "((a < b))" and "a=(b c)".
    const isPartOfWord =
      (operator === "&" && /[<>]/.test(this.#source.charAt(start - 1))) ||
      (operator === "(" && (isArithmetic || !this.#isAtStart));
    if (isPartOfWord) this.#position = start;
    return isPartOfWord ? null : (operator ?? null);
  }

  #readWord(): void {
    const start = this.#position;
    if (/^[\s;&|()]?$/.test(this.#source.charAt(start - 1)) && this.#match(/#[^\n]*/y)) return;
    const document = this.#match(documentSign);
    if (document) {
      const end = document[1]!.replace(/\\(.)|['"]/g, "$1");
      this.#command.takesDocument = true;
      this.#awaited.push({ end, isLiteral: end !== document[1], command: this.#command });
    } else if (this.#match(plainText)) {
      this.#command.text += this.#source.slice(start, this.#position);
    } else {
      this.#position = endOfQuoted(this.#source, start);
      const text = this.#source.slice(start, this.#position);
      this.#command.text += text;
      note(innerScripts(text), this.#command);
    }
  }

  #readDocuments(): void {
    for (const { end, isLiteral, command } of this.#awaited) {
      const start = this.#position;
      let last = start;
      for (let line: string | null = null; line !== end && this.#position < this.#source.length; ) {
        last = this.#position;
        const next = this.#source.indexOf("\n", last);
        this.#position = next < 0 ? this.#source.length : next + 1;
        line = this.#source.slice(last, this.#position).trim();
        if (line !== end) last = this.#position;
      }
      const text = this.#source.slice(start, last);
      command.documents.push(text);
      if (!isLiteral) note(scriptsInDocument(text), command);
    }
    this.#awaited = [];
  }
}

const newCommand = (before = ""): Command => ({
  text: "",
  documents: [],
  takesDocument: false,
  inner: [],
  before,
});

/** One by one, since a text can hold more scripts than one call takes. */
function note(scripts: readonly string[], { inner }: Command): void {
  for (const script of scripts) inner.push(script);
}
