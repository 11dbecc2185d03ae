import { diffWordsWithSpace } from "diff";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({ line: { "zh-CN": "第 {line} 行", "en-US": "Line {line}" } });

const fileHeader = /^(?:--- a\/|\+\+\+ b\/|(?:---|\+\+\+) \/dev\/null)/;
const tagByMark: Readonly<Record<string, string>> = { "@": "small", "+": "ins", "-": "del" };
/** A line with more changes than this is another line. */
const mostChangesInLine = 100;
/** Marks all over a line point at nothing. */
const mostMarkedParts = 12;

export const isDiff = (text: string): boolean => /^@@ .* @@/m.test(text);

/**
 * The lines of a unified diff, for an element of the class "diff", in which added and removed ones stand out. A line
 * that was only altered stands directly above its new text, and the words that differ are marked.
 */
export function diffLines(diff: string): (string | HTMLElement)[] {
  // A command's diff begins with the names of its files. It stays as it was printed, since it may be copied as a patch.
  if (!diff.startsWith("@@")) {
    return diff.split(/(?<=\n)/).map((line) => (fileHeader.test(line) ? line : lineElement(line)));
  }
  // The note that a line end is missing belongs to the line above it.
  return [...readableLines(`${diff}\n`.split(/(?<=\n)(?!\\)/))];
}

function lineElement(line: string, text = line): string | HTMLElement {
  const tag = tagByMark[line.charAt(0)];
  return tag ? elementOf(tag, [text]) : text;
}

function elementOf(tag: string, parts: readonly (string | HTMLElement)[]): HTMLElement {
  const element = document.createElement(tag);
  element.append(...parts);
  return element;
}

function* readableLines(lines: readonly string[]): Generator<string | HTMLElement> {
  for (let start = 0; start < lines.length; ) {
    const removed = runOf("-", lines, start);
    const added = runOf("+", lines, start + removed.length);
    yield* changedLines(removed, added);
    const line = lines[start]!;
    if (!/^[-+]/.test(line)) yield lineElement(line, placeInWords(line));
    start += removed.length + added.length || 1;
  }
}

function runOf(mark: string, lines: readonly string[], start: number): readonly string[] {
  let end = start;
  while (lines[end]?.startsWith(mark)) end += 1;
  return lines.slice(start, end);
}

const placeInWords = (head: string): string =>
  head
    .replace(/^@@ -\d+,\d+ \+(\d+),\d+ @@/, (_, line: string) => t("line", { line: Number(line) || 1 }))
    .replace(/^@@ (.+) @@/, "$1")
    .replace(/^@@/, "⋯");

function* changedLines(removed: readonly string[], added: readonly string[]): Generator<string | HTMLElement> {
  const unlike = (start: number, end?: number) =>
    [...removed.slice(start, end), ...added.slice(start, end)].map((line) => lineElement(line));
  let start = 0;
  for (const [index, line] of removed.entries()) {
    const pair = alteredLine(line, added[index]);
    if (!pair) continue;
    yield* unlike(start, index);
    yield* pair;
    start = index + 1;
  }
  yield* unlike(start);
}

/** Null where too little of the line is left to recognise it. */
function alteredLine(line: string, next: string | undefined): HTMLElement[] | null {
  if (next === undefined) return null;
  const changes = diffWordsWithSpace(line.slice(1), next.slice(1), { maxEditLength: mostChangesInLine }) ?? [];
  const kept = wordLength(changes.map(({ added, removed, value }) => (added || removed ? "" : value)).join(""));
  if (changes.length === 0 || kept * 3 < Math.max(wordLength(line), wordLength(next))) return null;
  if (changes.length > mostMarkedParts) return [elementOf("del", [line]), elementOf("ins", [next])];
  const side = (other: "added" | "removed") =>
    changes
      .filter((change) => !change[other])
      .map(({ added, removed, value }) => (added || removed ? elementOf("mark", [value]) : value));
  return [elementOf("del", ["-", ...side("added")]), elementOf("ins", ["+", ...side("removed")])];
}

const wordLength = (text: string): number => text.replace(/[^\p{L}\p{N}]/gu, "").length;
