// Finds the keys of an object literal without a compiler. It never fails: what isn't closed runs to the limit.

const isQuote = (sign: string | undefined) => sign === '"' || sign === "'" || sign === "`";
const opensComment = (text: string, at: number) => text.startsWith("//", at) || text.startsWith("/*", at);

/** Returns the first position that is neither white space nor inside a comment. */
export function skipWebsiteClonerSourceTrivia(text: string, start: number, limit: number): number {
  let at = start;
  while (at < limit) {
    if (/\s/.test(text[at]!)) at++;
    else if (opensComment(text, at)) {
      const closer = text[at + 1] === "/" ? "\n" : "*/";
      const end = text.indexOf(closer, at + 2);
      at = end < 0 ? limit : end + closer.length;
    } else return at;
  }
  return limit;
}

/** Returns the position after the closing quote. */
export function skipWebsiteClonerSourceString(text: string, start: number, limit: number): number {
  const quote = text[start];
  for (let at = start + 1; at < limit; at++) {
    if (text[at] === quote) return at + 1;
    if (text[at] === "\\") at++;
    else if (quote === "`" && text.startsWith("${", at)) at = findWebsiteClonerMatchingBrace(text, at + 1) ?? limit;
  }
  return limit;
}

/** The positions from `start` on that are outside strings and comments. */
function* codePositions(text: string, start: number, limit: number): Generator<number> {
  for (let at = start; at < limit; ) {
    if (isQuote(text[at])) at = skipWebsiteClonerSourceString(text, at, limit);
    else if (opensComment(text, at)) at = skipWebsiteClonerSourceTrivia(text, at, limit);
    else yield at++;
  }
}

export function findWebsiteClonerMatchingBrace(text: string, opening: number): number | null {
  let depth = 1;
  for (const at of codePositions(text, opening + 1, text.length)) {
    if (text[at] === "{") depth++;
    else if (text[at] === "}" && --depth === 0) return at;
  }
  return null;
}

export function readWebsiteClonerObjectPropertyKey(
  text: string,
  start: number,
  limit: number,
): { key: string; end: number } | null {
  const pattern = /[A-Za-z_$][\w$]*|"((?:[^"\\]|\\.)*)"|'((?:[^'\\]|\\.)*)'/sy;
  pattern.lastIndex = start;
  const found = pattern.exec(text);
  if (!found || pattern.lastIndex > limit) return null;
  return { key: (found[1] ?? found[2])?.replace(/\\(.)/gs, "$1") ?? found[0], end: pattern.lastIndex };
}

/** Returns the position after the value's comma, or that of the object's closing brace. */
export function skipWebsiteClonerObjectPropertyValue(text: string, start: number, limit: number): number {
  const depths = [0, 0, 0];
  for (const at of codePositions(text, start, limit)) {
    const sign = text[at]!;
    if ((sign === "}" || sign === ",") && depths.every((depth) => depth === 0)) return sign === "," ? at + 1 : at;
    const [opens, closes] = ["{[(".indexOf(sign), "}])".indexOf(sign)];
    if (opens >= 0) depths[opens]!++;
    else if (closes >= 0) depths[closes] = Math.max(0, depths[closes]! - 1);
  }
  return limit;
}

/** Each key between two braces, with the position of its value. */
export function collectWebsiteClonerObjectProperties(
  text: string,
  opening: number,
  closing: number,
): Map<string, number> {
  const properties = new Map<string, number>();
  const skipTrivia = (from: number) => skipWebsiteClonerSourceTrivia(text, from, closing);
  for (let at = skipTrivia(opening + 1); at < closing; at = skipTrivia(at)) {
    const read = readWebsiteClonerObjectPropertyKey(text, at, closing);
    at = read ? skipTrivia(read.end) : at + 1;
    if (!read || text[at] !== ":") continue;
    const value = skipTrivia(at + 1);
    properties.set(read.key, value);
    at = skipWebsiteClonerObjectPropertyValue(text, value, closing);
  }
  return properties;
}
