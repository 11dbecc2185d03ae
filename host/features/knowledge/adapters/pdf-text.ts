// A PDF holds no words, only runs of glyphs at positions. A browser starts a new run at every change of font subset.
import type { TextItem } from "pdfjs-dist/types/src/display/api.js";
import { oneLine } from "../../../../shared/text/one-line.ts";

export type TextRun = Pick<TextItem, "str" | "transform" | "width" | "height" | "dir">;

/** Scripts that put no blanks between words, and their punctuation. */
const unspaced = String.raw`[\u2e80-\u2fdf\u3001-\u30ff\u3400-\u9fff\uf900-\ufaff\uff01-\uff60]`;
const unspacedPair = new RegExp(`^${unspaced}{2}$`);
const letterPair = /^\p{Ll}{2}$/u;
/** The PDF library takes wide letter spacing for blanks. */
const spacedOut = new RegExp(`^(?:${unspaced} ){2,}${unspaced}$`);

// In units of the font size.
const WORD_GAP = 0.12;
const UNSPACED_WORD_GAP = 0.45;
const CELL_GAP = 0.7;
/** Between small letters, where a justified line can stand wide apart and a cell seldom ends and begins. */
const LETTERS_CELL_GAP = 0.85;
const SAME_LINE = 0.5;
const NEXT_LINE = 2.1;

/** A piece of a line that stands apart from the others, as in a table. */
export interface Cell {
  text: string;
  /** Both measured along the line, since text can be rotated. */
  left: number;
  right: number;
  /** Measured across the line, upwards. */
  height: number;
  size: number;
}

/** The lines in the order of the file. What is written without blanks goes on over the end of its line. */
export function linesOf(runs: readonly TextRun[]): Cell[][] {
  const lines: Cell[][] = [];
  let before: TextRun | undefined;
  for (const run of runs) {
    if (!run.str.trim()) continue;
    const text = spacedOut.test(run.str) ? run.str.replaceAll(" ", "") : run.str;
    const cell = { text, ...placeOf(run) };
    const line = lines.at(-1);
    const last = line?.at(-1);
    const gap = before && last ? gapBetween(before, run) : "line";
    before = run;
    // In a table, the next row begins below the first cell, not below the last one.
    const isNextRow = gap === "wrap" && line!.length > 1 && Math.abs(cell.left - last!.left) > cell.size;
    if (gap === "line" || isNextRow) lines.push([cell]);
    else if (gap === "cell") line!.push(cell);
    else {
      last!.text += (gap === "word" ? " " : "") + text;
      last!.left = Math.min(last!.left, cell.left);
      last!.right = Math.max(last!.right, cell.right);
    }
  }
  return lines;
}

function placeOf({ transform, width }: TextRun): Omit<Cell, "text"> {
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = transform;
  const size = Math.hypot(c, d);
  const left = (x * a + y * b) / Math.hypot(a, b);
  return { left, right: left + width, height: (x * c + y * d) / size, size };
}

function gapBetween(before: TextRun, run: TextRun): "none" | "word" | "cell" | "wrap" | "line" {
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = before.transform;
  const [, , nextC = 0, nextD = 0, nextX = 0, nextY = 0] = run.transform;
  const size = Math.hypot(c, d);
  const pair = before.str.slice(-1) + run.str[0];
  const isUnspaced = unspacedPair.test(pair);
  if (before.dir === "ttb") return isUnspaced ? "none" : "word";

  const along = ((nextX - x) * a + (nextY - y) * b) / Math.hypot(a, b);
  const down = ((x - nextX) * c + (y - nextY) * d) / size ** 2;
  if (Math.abs(down) < SAME_LINE) {
    // Right-to-left text goes on to the left.
    const gap = Math.max(along - before.width, -along - run.width) / size;
    if (gap > (letterPair.test(pair) ? LETTERS_CELL_GAP : CELL_GAP)) return "cell";
    return gap < (isUnspaced ? UNSPACED_WORD_GAP : WORD_GAP) ? "none" : "word";
  }
  const isWrapped = down > 0 && down < NEXT_LINE && Math.abs(Math.hypot(nextC, nextD) / size - 1) < 0.05;
  return isUnspaced && isWrapped ? "wrap" : "line";
}

/** Pairs of a supplementary radical and its character; Unicode's own normalisation leaves these alone. */
const supplementaryRadicals = new Map(
  `⺁厂 ⺇几 ⺎兀 ⺏尣 ⺐尢 ⺒巳 ⺓幺 ⺛旡 ⺝月 ⺟母 ⺠民 ⺩王 ⻁虎 ⻄西 ⻅见 ⻆角 ⻉贝 ⻋车 ⻑長 ⻓长 ⻔门 ⻘青 ⻙韦 ⻚页 ⻛风 ⻜飞 ⻝食 ⻢马 ⻣骨 ⻤鬼
  ⻥鱼 ⻦鸟 ⻧卤 ⻨麦 ⻩黄 ⻪黾 ⻫斉 ⻬齐 ⻭歯 ⻮齿 ⻯竜 ⻰龙 ⻱龜 ⻲亀 ⻳龟`
    .split(/\s+/)
    .map(([radical, character]) => [radical, character]),
);

/** Fonts draw a character and the radical that looks like it with one glyph, and PDFs then name the radical. */
export function withoutLookAlikes(pages: readonly string[]): string[] {
  const door = doorOf(pages.join(""));
  const characterOf = (radical: string) =>
    radical === "\u2f3e" ? door : (supplementaryRadicals.get(radical) ?? radical.normalize("NFKC"));
  return pages.map((text) => text.replace(/[\u2e80-\u2fdf\uf900-\ufaff]/g, characterOf));
}

/** The one common radical that is a different character in simplified Chinese, traditional Chinese and Japanese. */
function doorOf(text: string): string {
  const count = (pattern: RegExp) => text.match(pattern)?.length ?? 0;
  const forms: [string, number][] = [
    ["户", count(/[这们说为个时对发]/g)],
    ["戶", count(/[這們說為個對發]/g)],
    ["戸", count(/[のはをに]/g)],
  ];
  return forms.reduce((best, next) => (next[1] > best[1] ? next : best))[0];
}

/** What a font without a character map gives: control characters, or codes of private use. */
const noCharacter = /(?!\n)[\p{Cc}\p{Co}\ufffd]/gu;
const GARBLED_SHARE = 0.1;

/** Bullets and formulas bring a few such codes to pages that read well. */
export function isGarbled(text: string): boolean {
  const count = text.match(noCharacter)?.length ?? 0;
  return count >= 3 && count > GARBLED_SHARE * text.length;
}

export const readableOf = (text: string): string =>
  text
    .split("\n")
    .map((line) => oneLine(line.replace(noCharacter, " ")))
    .filter(Boolean)
    .join("\n");
