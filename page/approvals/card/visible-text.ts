// What a card shows was written by a model that a project may steer. Nothing in it may be invisible, or push the rest
// out of sight.
import { t } from "./texts.ts";

/** White space, and the characters that are drawn as nothing or as a blank. */
const blank = String.raw`(?:[^\S\n]|[\p{Default_Ignorable_Code_Point}\u2800])`;
const blankLine = new RegExp(`^${blank}*$`, "u");
/** Longer than any indentation or alignment. */
const blankRun = new RegExp(`${blank}{48,}`, "gu");
/** Two blank lines are ordinary in a program. */
const shortestMarkedRun = 3;

export function visibleText(text: string): string {
  const lines = withHiddenCharactersShown(text).split("\n");
  return withBlankLinesMarked(lines)
    .map((line) => line.replace(blankRun, (run) => `${indentationOf(run)}⟨${t("blanks", { count: run.length })}⟩`))
    .join("\n");
}

/** Control characters can reorder a line, so that it reads as another command than the one that runs. */
function withHiddenCharactersShown(text: string): string {
  return text.replace(/(?![\t\n]|\r\n)[\p{Cc}\p{Bidi_Control}\p{Zl}\p{Zp}]/gu, codePointMark);
}

/** What is drawn as nothing, but for the joiners and selectors of emoji and scripts, which no Latin letter needs. */
const unseen = /(?!(?<![A-Za-z_])(?:\u200c|\u200d|[\ufe00-\ufe0f]))\p{Default_Ignorable_Code_Point}/u;
const anyBlank = new RegExp(blank, "gu");
const blankAtEnd = new RegExp(`[^\\S\\n]+$|${unseen.source}`, "gu");
const blankMarks: Record<string, string> = { " ": "·", "\t": "→\t", "\r": "␍" };

/**
 * The blanks at the end of a changed line are drawn, and all of them where the two sides of a change would else look
 * alike.
 */
export function visibleDiff(diff: string): string {
  const lines = diff.split("\n");
  const [known, looks] = [new Set(lines), new Set(lines.map(lookOf))];
  const drawn = lines.map((line) => {
    const text = line.replace(/\r$/, "");
    if (line.startsWith("\\")) return `\\ ${t("noLineEnd")}`;
    if (!/^[-+]/.test(line)) return text;
    const other = (line.startsWith("-") ? "+" : "-") + line.slice(1);
    const hasDouble = !known.has(other) && looks.has(lookOf(other));
    return hasDouble ? line.replace(anyBlank, blankMark) : text.replace(blankAtEnd, blankMark);
  });
  return visibleText(drawn.join("\n"));
}

const lookOf = (line: string) =>
  line
    .replace(/\t/g, " ".repeat(8))
    .replace(anyBlank, (one) => (one.trim() ? "" : " "))
    .trimEnd();

const blankMark = (run: string) => [...run].map((one) => blankMarks[one] ?? codePointMark(one)).join("");

/** A name on one line: a line break in it is shown like any other control character. */
export const visibleName = (name: string): string => visibleText(name.replace(/[\r\n]/g, codePointMark));

const codePointMark = (character: string) =>
  `⟨U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, "0")}⟩`;

function withBlankLinesMarked(lines: readonly string[]): string[] {
  const shown: string[] = [];
  for (let start = 0; start < lines.length; ) {
    let end = start;
    while (end < lines.length && blankLine.test(lines[end]!)) end += 1;
    const count = end - start;
    const isMarked = count >= shortestMarkedRun;
    shown.push(isMarked ? `${indentationOf(lines[start]!)}⟨${t("blankLines", { count })}⟩` : lines[start]!);
    start += isMarked ? count : 1;
  }
  return shown;
}

/** The lines of an input are indented by two spaces, and a mark among them must not pass for the next input. */
const indentationOf = (text: string) => (text.startsWith("  ") ? "  " : "");

export function lineCount(text: string): number {
  return text === "" ? 0 : text.replace(/\n$/, "").split("\n").length;
}
