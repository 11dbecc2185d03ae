const token =
  /(?<comment>\/\/.*)|(?<string>["'`])|\b(?:(?<number>\d+(?:\.\d+)?)|(?<keyword>import|export|const|let|var|function|return|if|else|for|while|await|async|type|interface|class|extends|from|new|try|catch|throw))\b/g;

/** Tens of thousands of elements hold the page up at every layout; what follows these stays plain. */
const MOST_PIECES = 6_000;

type TokenKind = "comment" | "string" | "number" | "keyword";

interface Piece {
  /** Absent for text between tokens. */
  kind?: TokenKind;
  text: string;
}

/** Code as nodes, with its comments, strings, numbers and keywords marked the same way in every language. */
export function highlightCode(code: string): (string | HTMLElement)[] {
  return piecesOf(code).map(({ kind, text }) => {
    if (!kind) return text;
    const span = document.createElement("span");
    span.className = `syntax-${kind}`;
    span.textContent = text;
    return span;
  });
}

/** The same as markup. */
export function highlightCodeHtml(code: string): string {
  return piecesOf(code)
    .map(({ kind, text }) => (kind ? `<span class="syntax-${kind}">${escapeMarkup(text)}</span>` : escapeMarkup(text)))
    .join("");
}

/** Quotes stay as they are, since the text becomes content and never an attribute. */
const escapeMarkup = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

function piecesOf(code: string): Piece[] {
  const pieces: Piece[] = [];
  let written = 0;
  // Once a quote finds no partner, later ones of its kind find none either; not looking keeps this linear.
  const unclosed = new Set<string>();
  token.lastIndex = 0;
  for (let match = token.exec(code); match && pieces.length < MOST_PIECES; match = token.exec(code)) {
    const { index, groups } = match;
    const kind = (["comment", "string", "number", "keyword"] as const).find((name) => groups?.[name] !== undefined)!;
    if (kind === "string") {
      const quote = match[0];
      const end = unclosed.has(quote) ? undefined : endOfString(code, index);
      if (end === undefined) {
        unclosed.add(quote);
        continue;
      }
      token.lastIndex = end;
    }
    if (index > written) pieces.push({ text: code.slice(written, index) });
    written = token.lastIndex;
    pieces.push({ kind, text: code.slice(index, written) });
  }
  if (written < code.length) pieces.push({ text: code.slice(written) });
  return pieces;
}

function endOfString(code: string, start: number): number | undefined {
  const quote = code[start];
  for (let at = start + 1; at < code.length; at++) {
    if (code[at] === "\\") at++;
    else if (code[at] === quote) return at + 1;
  }
  return undefined;
}
