const STRING = String.raw`"(?:[^"\\]|\\[^]?)*"?|'(?:[^'\\]|\\[^]?)*'?`;
const CLOSED_STRING = String.raw`"(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*'`;
const IDENTIFIER = String.raw`[\w\u0080-\uffff-]`;

/** Comments and other strings are matched only so that nothing inside them is. */
const TOKEN = new RegExp(
  [
    String.raw`/\*[^]*?(?:\*/|$)`,
    STRING,
    String.raw`(?<!${IDENTIFIER})url\s*\(\s*(?:(?<quoted>${CLOSED_STRING})\s*\)|(?![\s"'])(?<bare>[^)]*)\))`,
    String.raw`@import\s*(?<imported>${STRING})`,
  ].join("|"),
  "gi",
);

/** A backslash only makes the next character literal. */
function cssString(literal: string): string {
  const escapeOrClosingQuote = new RegExp(String.raw`\\([^]?)|${literal[0]}$`, "g");
  return literal.slice(1).replace(escapeOrClosingQuote, "$1");
}

export function cssReferences(source: string): string[] {
  return [...source.matchAll(TOKEN)].flatMap(({ groups }) => {
    const { quoted, imported, bare } = groups!;
    const literal = quoted ?? imported;
    return literal ? cssString(literal) : (bare?.trim() ?? []);
  });
}
