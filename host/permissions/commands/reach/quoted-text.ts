// What belongs together in a script though it holds blanks and operators: quotes, brackets, and the scripts in them.

const deepestNesting = 20;
const closing: Record<string, string> = { "(": ")", "{": "}" };

/** The end of the quoted, escaped or bracketed text that begins here; of any other character, the next one. */
export function endOfQuoted(source: string, start: number, depth = 0): number {
  const first = source[start]!;
  if (depth > deepestNesting) return source.length;
  if (first === "\\") return start + 2;
  if (first === "'") return source.indexOf("'", start + 1) + 1 || source.length;
  if (first === '"' || first === "`") return endOfText(source, start, first, depth);
  if (first === "$" && source[start + 1] === "'") return endOfText(source, start + 1, "'", depth);
  const opening = /^[$<>]$/.test(first) ? start + 1 : start;
  const bracket = source[opening];
  if (bracket === "(" || (bracket === "{" && first === "$")) return endOfBrackets(source, opening, bracket, depth);
  return start + 1;
}

function endOfText(source: string, start: number, quote: string, depth: number): number {
  let index = start + 1;
  while (index < source.length && source[index] !== quote) {
    const holdsMore = quote === '"' && /^(?:`|\$[({])/.test(source.slice(index, index + 2));
    if (source[index] === "\\") index += 2;
    else index = holdsMore ? endOfQuoted(source, index, depth + 1) : index + 1;
  }
  return index + 1;
}

function endOfBrackets(source: string, start: number, bracket: string, depth: number): number {
  let open = 0;
  for (let index = start; index < source.length; ) {
    const character = source[index]!;
    if (character === bracket) open += 1;
    if (character === closing[bracket] && --open === 0) return index + 1;
    index = /["'`\\]/.test(character) ? endOfQuoted(source, index, depth + 1) : index + 1;
  }
  return source.length;
}

/** Calls `replace` with each "$(script)", "`script`" and "<(script)" that isn't in another one. */
export function replaceScripts(text: string, replace: (script: string, whole: string) => string): string {
  let read = "";
  for (let index = 0, isQuoted = false; index < text.length; ) {
    const next = text.slice(index, index + 2);
    const isScript = next.startsWith("`") || next === "$(" || (!isQuoted && /^[<>]\($/.test(next));
    const isSkipped = next.startsWith("\\") || (!isQuoted && next.startsWith("'"));
    const end = isScript || isSkipped ? endOfQuoted(text, index) : index + 1;
    const whole = text.slice(index, end);
    if (next.startsWith('"')) isQuoted = !isQuoted;
    read += isScript ? replace(whole.replace(/^(?:`|.\()|[`)]$/g, ""), whole) : whole;
    index = end;
  }
  return read;
}

export function innerScripts(text: string): string[] {
  const scripts: string[] = [];
  const note = (script: string, whole: string) => {
    // As in "$((size / 2))".
    const isCalculation = whole.startsWith("$((") && whole.endsWith("))");
    for (const one of isCalculation ? innerScripts(script.slice(1, -1)) : [script]) scripts.push(one);
    return "";
  };
  if (/[`(]/.test(text)) replaceScripts(text, note);
  return scripts;
}

/** The same of a here-document, where quotes are signs like any other. */
export function scriptsInDocument(text: string): string[] {
  const scripts: string[] = [];
  const opening = /\\.|`|\$\(/gs;
  for (let match = opening.exec(text); match; match = opening.exec(text)) {
    if (match[0].startsWith("\\")) continue;
    opening.lastIndex = endOfQuoted(text, match.index);
    scripts.push(text.slice(match.index + match[0].length, opening.lastIndex - 1));
  }
  return scripts;
}

/** What stands in quotes, without what is quoted inside that. */
export function quotedTexts(text: string): string[] {
  const quoted: string[] = [];
  for (let index = 0; index < text.length; ) {
    const end = text[index] === "(" ? index + 1 : endOfQuoted(text, index);
    if (/["']/.test(text[index]!)) quoted.push(text.slice(index + 1, end - 1));
    index = end;
  }
  return quoted;
}
