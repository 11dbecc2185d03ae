// Fields in square brackets.
import { type Candidate, candidateOf } from "./candidates.ts";
import { EXCLUDED_BRACKET_LABELS, type FieldDefinition } from "./field-definitions.ts";
import { definitionOf, normalizeSemantic, semanticDefinition, semanticDefinitionFromExample } from "./field-names.ts";

/**
 * Both offsets count from the start of the whole text, and end is one past the closing bracket, so
 * text.slice(start, end) holds the pair with its brackets.
 */
interface BracketPair {
  start: number;
  end: number;
  /** How many brackets are open around it. */
  depth: number;
}

/**
 * Works in two passes over the same pairs. The first finds assignments and fills aliases and used,
 * and the second reads both, so a "[PRODUCT]" that stands before its assignment is linked to it as
 * well. The result has the assigned places first and isn't sorted by position.
 */
export function collectBracketCandidates(text: string): Candidate[] {
  const pairs = scanBalancedSquareBrackets(text);
  const aliases = new Map<string, FieldDefinition>();
  const used = new Set<BracketPair>();
  const content = ({ start, end }: BracketPair) => text.slice(start + 1, end - 1);
  const nameIn = (pair: BracketPair) => content(pair).trim().toUpperCase();

  // "[PRODUCT = [a red sneaker]]" fills the field in and lets "[PRODUCT]" repeat it.
  const assigned = pairs.flatMap((pair, index) => {
    // Without "=" both parts are undefined and the pair is left to the second pass. So is one
    // whose name belongs to a reference or setting, or whose value is blank.
    const [name, value] = splitAssignment(content(pair));
    const definition = name === undefined ? undefined : semanticDefinition(name);
    if (!definition || definition.kind || !value?.trim()) return [];
    // The place of "=" in the whole text. For "[PRODUCT = [a red sneaker]]" at 0 it is 0 + 1 + 8 =
    // 9, so the bracket at 11 with depth 1 counts as the value.
    const from = pair.start + 1 + content(pair).indexOf("=");
    const inner = innerPairs(pairs, index).find(({ start, depth }) => start > from && depth === pair.depth + 1);
    if (!inner) return [];
    // The key is trimmed and in capitals, just as nameIn makes it, or the lookup in the second
    // pass would miss it.
    aliases.set(name!.trim().toUpperCase(), definition);
    // Keeps the second pass from offering the assignment or its value again as fields of their
    // own.
    used.add(pair).add(inner);
    return [candidateOf(definition, inner, 100)];
  });

  const addresses = addressRanges(text);
  const named = pairs.flatMap((pair) => {
    const name = content(pair);
    const isField = !used.has(pair) && name.trim() !== "" && !isTimecodeOrShotLabel(name);
    if (!isField || isMarkdownOrUrlBracket(text, pair, addresses)) return [];
    // Comes before the lookup by name, which would make the repeat a replacement of its own
    // instead of a linked reference.
    const repeated = aliases.get(nameIn(pair));
    if (repeated) return [candidateOf(repeated, pair, 90, { kind: "linked-reference" })];
    const definition = semanticDefinition(name);
    if (definition) return [candidateOf(definition, pair, 92)];

    const line = lineBefore(text, pair.start);
    // "Character: [a woman with long brown hair]" is no hairstyle.
    const guessed =
      nearestFieldDefinition(line) ??
      semanticDefinitionFromExample(name) ??
      definitionFromChineseInputContext(line, name.trim());
    return guessed ? [candidateOf(guessed, pair, 70, { confidence: guessed.kind ? "high" : "medium" })] : [];
  });
  return [...assigned, ...named];
}

/** In the order of the text. */
export function scanBalancedSquareBrackets(text: string): BracketPair[] {
  // A stack of opening brackets: a closing one takes the latest, and one with nothing open is
  // ignored. In "[a [b]]" the inner pair (3 to 6, depth 1) is found before the outer (0 to 7,
  // depth 0), so the pairs have to be sorted at the end.
  const open: number[] = [];
  const pairs: BracketPair[] = [];
  for (const { 0: bracket, index } of text.matchAll(/[[\]]/g)) {
    if (bracket === "[") open.push(index);
    else if (open.length > 0) pairs.push({ start: open.pop()!, end: index + 1, depth: open.length });
  }
  return pairs.sort((left, right) => left.start - right.start);
}

function splitAssignment(content: string): [name?: string, value?: string] {
  const at = content.indexOf("=");
  return at < 0 ? [] : [content.slice(0, at), content.slice(at + 1)];
}

function innerPairs(pairs: readonly BracketPair[], outer: number): BracketPair[] {
  const next = pairs.findIndex(({ start }, index) => index > outer && start > pairs[outer]!.end);
  return pairs.slice(outer + 1, next < 0 ? undefined : next);
}

/** The parts of a storyboard are labelled in brackets too. */
export function isTimecodeOrShotLabel(content: string): boolean {
  // The label is compared in normalized form, so "B-ROLL" meets "b roll". Time ranges such as
  // "00:03 - 00:05" and "0-3s" are left out too.
  const text = content.trim();
  return (
    EXCLUDED_BRACKET_LABELS.has(normalizeSemantic(text)) ||
    /^\d{1,2}:\d{2}\s*[-–—]\s*\d{1,2}:\d{2}$/.test(text) ||
    /^\d+(?:\.\d+)?\s*[-–—]\s*\d+(?:\.\d+)?\s*s$/i.test(text)
  );
}

/** Only letters that an address may hold, so that Chinese text after it doesn't belong to it. */
const addressRanges = (text: string): { start: number; end: number }[] =>
  [...text.matchAll(/[a-z][a-z0-9+.-]{0,20}:\/\/[!-~]*/gi)].map((match) => ({
    start: match.index,
    end: match.index + match[0].length,
  }));

function isMarkdownOrUrlBracket(
  text: string,
  { start, end }: BracketPair,
  addresses: readonly { start: number; end: number }[],
): boolean {
  // In Markdown "[a](" and "[a][" begin links and "![" begins an image.
  if (text[end] === "(" || text[end] === "[" || text[start - 1] === "!") return true;
  return addresses.some((address) => address.start < end && start < address.end);
}

/**
 * On the first line lastIndexOf gives -1, and adding 1 makes the slice start at 0.
 */
const lineBefore = (text: string, start: number): string => text.slice(text.lastIndexOf("\n", start - 1) + 1, start);

/**
 * Anchored only at the end, so it takes the label right before the bracket: "Main title, Brand: "
 * gives "Brand", since a comma can't be part of a label.
 */
const LABEL_BEFORE = /(?<label>[a-z][a-z0-9 _/.-]{0,42}|[\u3400-\u9fff][\u3400-\u9fff\s]{0,18})[ \t]*[:：=][ \t]*$/i;

/** From the label of a form: "Brand: [ ... ]". */
function nearestFieldDefinition(line: string): FieldDefinition | undefined {
  const label = LABEL_BEFORE.exec(line.slice(-80))?.groups?.label?.trim();
  if (!label) return;
  const named = semanticDefinition(label);
  // A label that merely asks for input, such as "请填写", ends the search here even when it names
  // nothing. The caller then goes on to the words inside the bracket.
  if (named || /用户输入|请填写|自定义/.test(label)) return named;
  return /语境|补充信息/.test(label) ? definitionOf("context") : undefined;
}

/** From a line that asks the user for something in Chinese. */
function definitionFromChineseInputContext(line: string, content: string): FieldDefinition | undefined {
  if (!/用户输入|请填写|自定义|补充信息|补充语境/.test(line)) return;
  // A blank drawn with underscores, "[____]", has no name to look up and is read as context. Other
  // unknown words fall through to the next line, where "请填写：[随便]" becomes text.
  const named = semanticDefinition(/^_+$/.test(content) ? "context" : content);
  return named ?? definitionOf(/语境|补充/.test(line) ? "context" : "text");
}
