export interface PromptPart {
  text: string;
  /** Not in the other prompt. */
  isOwn: boolean;
}

/** Beyond this, everything between the common start and end counts as changed. */
const MAX_PAIRS = 4_000_000;

/** Splits two prompts into what they share and what only one of them has, by words or Chinese characters. */
export function comparePrompts(before: string, after: string): [PromptPart[], PromptPart[]] {
  const left = wordsOf(before);
  const right = wordsOf(after);
  let start = 0;
  while (start < left.length && left[start] === right[start]) start++;
  let end = 0;
  const shortest = Math.min(left.length, right.length) - start;
  while (end < shortest && left.at(-1 - end) === right.at(-1 - end)) end++;

  const shared = sharedWords(left.slice(start, left.length - end), right.slice(start, right.length - end));
  const isOwn = (words: readonly string[], kept: ReadonlySet<number>) => (index: number) =>
    index >= start && index < words.length - end && !kept.has(index - start);
  return [partsOf(left, isOwn(left, shared.left)), partsOf(right, isOwn(right, shared.right))];
}

const wordsOf = (text: string): string[] => text.match(/\p{Script=Han}|[\p{L}\p{N}_'’-]+|\s+|./gsu) ?? [];

/** Finds the longest sequence of words that both lists hold in the same order, and its positions in each. */
function sharedWords(left: readonly string[], right: readonly string[]) {
  const shared = { left: new Set<number>(), right: new Set<number>() };
  if (left.length * right.length > MAX_PAIRS) return shared;
  const width = right.length + 1;
  const lengths = new Uint16Array((left.length + 1) * width);
  for (let row = left.length - 1; row >= 0; row--) {
    for (let column = right.length - 1; column >= 0; column--) {
      const at = row * width + column;
      lengths[at] =
        left[row] === right[column] ? lengths[at + width + 1]! + 1 : Math.max(lengths[at + width]!, lengths[at + 1]!);
    }
  }
  let row = 0;
  let column = 0;
  while (row < left.length && column < right.length) {
    const at = row * width + column;
    if (left[row] === right[column]) {
      shared.left.add(row++);
      shared.right.add(column++);
    } else if (lengths[at + width]! >= lengths[at + 1]!) row++;
    else column++;
  }
  return shared;
}

function partsOf(words: readonly string[], isOwn: (index: number) => boolean): PromptPart[] {
  const parts: PromptPart[] = [];
  for (const [index, text] of words.entries()) {
    const last = parts.at(-1);
    // A blank between two changed words belongs to them.
    if (last?.isOwn === isOwn(index) || (last?.isOwn && text.trim() === "" && isOwn(index + 1))) last.text += text;
    else parts.push({ text, isOwn: isOwn(index) });
  }
  return parts;
}
