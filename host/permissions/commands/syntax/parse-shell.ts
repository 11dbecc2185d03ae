// Splits a text into commands and tokens as a shell would, and reports what cannot be known without running it.

/** "literal" is the syntax of permission rules: quotes and operators, but no escapes or substitutions. */
export type ShellKind = "literal" | "posix" | "cmd" | "powershell";

export interface ShellParseResult {
  /** The commands of a substitution stand before the command that contains it. */
  commands: string[][];
  /** The text has an effect that the tokens don't show. */
  uncertain: boolean;
}

/** How deep substitutions, launchers and shells are followed. */
export const MAX_NESTING = 3;

export function parseShell(source: string, kind: ShellKind, depth = 0): ShellParseResult {
  return new Tokenizer(source, kind, depth).read();
}

class Tokenizer {
  readonly #source: string;
  readonly #kind: ShellKind;
  readonly #depth: number;
  readonly #commands: string[][] = [];
  #position = 0;
  #tokens: string[] = [];
  /** Null between tokens; an empty pair of quotes makes an empty token. */
  #token: string | null = null;
  #quote: string | null = null;
  #uncertain = false;
  #commandMustFollow = false;
  #tokenIsRedirectionTarget = false;

  constructor(source: string, kind: ShellKind, depth: number) {
    this.#source = source;
    this.#kind = kind;
    this.#depth = depth;
  }

  read(): ShellParseResult {
    while (this.#position < this.#source.length) this.#readCharacter(this.#take());
    this.#endToken();
    if (this.#tokens.length > 0) this.#commands.push(this.#tokens);
    const unfinished = this.#quote !== null || this.#commandMustFollow || this.#commands.length === 0;
    // PowerShell opens and closes strings at typographic quotes too, so it would split the text elsewhere than we do.
    const hasTypographicQuotes = this.#kind === "powershell" && /[\u2018-\u201e]/.test(this.#source);
    return { commands: this.#commands, uncertain: this.#uncertain || unfinished || hasTypographicQuotes };
  }

  #readCharacter(character: string): void {
    const expands = this.#quote !== "'" && (this.#kind === "posix" || this.#kind === "powershell");
    if (expands && character === "$" && this.#skip("(")) this.#readSubstitution("$(", this.#closingParenthesis());
    else if (expands && character === "`") this.#readBackquote();
    else if (this.#quote !== null) this.#readQuoted(character);
    else this.#readUnquoted(character);
  }

  #readBackquote(): void {
    this.#uncertain = true;
    if (this.#kind === "posix") this.#readSubstitution("`", this.#closingBackquote());
    else this.#append(this.#take());
  }

  #readSubstitution(opening: string, end: number): void {
    this.#uncertain = true;
    if (this.#depth < MAX_NESTING) {
      const inner = parseShell(this.#source.slice(this.#position, end), this.#kind, this.#depth + 1);
      for (const command of inner.commands) this.#commands.push(command);
    }
    this.#append(opening + this.#source.slice(this.#position, end + 1));
    this.#position = end + 1;
  }

  #closingParenthesis(): number {
    const escapeCharacter = this.#kind === "posix" ? "\\" : "`";
    let open = 1;
    let quote: string | null = null;
    for (let index = this.#position; index < this.#source.length; index += 1) {
      const character = this.#source.charAt(index);
      if (character === escapeCharacter && quote !== "'") index += 1;
      else if (quote !== null) quote = character === quote ? null : quote;
      else if (character === "'" || character === '"') quote = character;
      else if (character === "(") open += 1;
      else if (character === ")" && --open === 0) return index;
    }
    return this.#source.length;
  }

  #closingBackquote(): number {
    for (let index = this.#position; index < this.#source.length; index += 1) {
      if (this.#source[index] === "\\") index += 1;
      else if (this.#source[index] === "`") return index;
    }
    return this.#source.length;
  }

  #readQuoted(character: string): void {
    const inDoubleQuotes = this.#quote === '"';
    if (character === "\\" && inDoubleQuotes && this.#kind === "posix") {
      if (!this.#skip("\n")) this.#append(/[$`"\\]/.test(this.#next) ? this.#take() : character);
    } else if (character === this.#quote) {
      if (this.#kind === "powershell" && this.#skip(character)) this.#append(character);
      else this.#quote = null;
    } else {
      if (inDoubleQuotes && "$`%".includes(character)) this.#uncertain = true;
      this.#append(character);
    }
  }

  #readUnquoted(character: string): void {
    const kind = this.#kind;
    if (character === '"' || (character === "'" && kind !== "cmd")) this.#openQuote(character);
    else if (character === "@" && kind === "cmd" && this.#atCommandStart) return;
    else if (character === "\\" && kind === "posix") this.#readEscape();
    else if (character === "{" && !this.#atCommandStart && this.#skip("}")) this.#append("{}");
    else if ("\r\n(){}".includes(character)) this.#breakCommand();
    else if (" \t".includes(character) || (kind !== "posix" && /\s/.test(character))) this.#endToken();
    else if (this.#startsRedirection(character)) this.#readRedirection();
    else if (";&|".includes(character)) this.#readOperator(character);
    else this.#readOrdinary(character);
  }

  #openQuote(quote: string): void {
    this.#quote = quote;
    this.#append("");
  }

  #readEscape(): void {
    if (this.#next === "") this.#uncertain = true;
    else if (!this.#skip("\n")) this.#append(this.#take());
  }

  #startsRedirection(character: string): boolean {
    if (character === "&") return this.#kind === "posix" && this.#next === ">";
    return this.#kind !== "literal" && "<>".includes(character);
  }

  #readRedirection(): void {
    this.#uncertain = true;
    const namesStream = /^\d+$/.test(this.#token ?? "") || (this.#kind === "powershell" && this.#token === "*");
    if (namesStream) this.#token = null;
    this.#endToken();
    while (this.#next === "<" || this.#next === ">") this.#take();
    this.#skip("&");
    this.#tokenIsRedirectionTarget = true;
  }

  #readOperator(operator: string): void {
    const isDoubled = operator !== ";" && this.#skip(operator);
    if (operator === "&" && !isDoubled) {
      const isCallOperator = this.#kind === "powershell" && this.#atCommandStart;
      if (isCallOperator) return;
      this.#uncertain = true;
    }
    this.#endCommand();
    this.#commandMustFollow = true;
  }

  #readOrdinary(character: string): void {
    const isWildcardInProgram = this.#tokens.length === 0 && "*?".includes(character);
    if (isWildcardInProgram || /[$`%<>^[\]#\p{Cc}]/u.test(character)) this.#uncertain = true;
    this.#append(character);
  }

  #breakCommand(): void {
    this.#uncertain = true;
    this.#endCommand();
  }

  #endCommand(): void {
    this.#endToken();
    if (this.#tokens.length > 0) this.#commands.push(this.#tokens);
    else this.#uncertain = true;
    this.#tokens = [];
    this.#tokenIsRedirectionTarget = false;
  }

  #endToken(): void {
    if (this.#token === null) return;
    if (!this.#tokenIsRedirectionTarget) this.#tokens.push(this.#token);
    this.#token = null;
    this.#tokenIsRedirectionTarget = false;
  }

  #append(text: string): void {
    this.#token = (this.#token ?? "") + text;
    this.#commandMustFollow = false;
  }

  get #atCommandStart(): boolean {
    return this.#tokens.length === 0 && this.#token === null;
  }

  get #next(): string {
    return this.#source.charAt(this.#position);
  }

  #take(): string {
    return this.#source.charAt(this.#position++);
  }

  #skip(expected: string): boolean {
    const found = this.#next === expected;
    if (found) this.#position += 1;
    return found;
  }
}
