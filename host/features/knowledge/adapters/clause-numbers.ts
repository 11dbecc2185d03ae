// Word counts the numbers of clauses and lists itself: a paragraph names only its list and its level.
import { visitXml } from "./visit-xml.ts";

interface Level {
  start: number;
  format: string;
  /** Such as "%1.%2", in which "%2" stands for the count at the second level. */
  pattern: string;
  /** Writes the counts of the levels above in digits, whatever their own format is. */
  isLegal?: boolean;
}

/** What a paragraph or its style says of its place in a list. */
export interface ListPlace {
  style?: string;
  list?: string;
  level?: string;
}

interface Lists {
  /** By the id of the list. Lists that continue each other share their levels. */
  levels: ReadonlyMap<string, Level[]>;
  styles: ReadonlyMap<string, ListPlace>;
}

/** Returns a function that counts a paragraph and gives its number, "-" for a bullet, or nothing outside of lists. */
export function clauseNumbers(numbering = "", styles = ""): (place: ListPlace) => string {
  const lists: Lists = { levels: readLists(numbering), styles: readStyles(styles) };
  const countsOf = new Map<Level[], number[]>();
  return (place) => {
    const { list, level = "0" } = resolvePlace(place, lists.styles);
    if (!list || list === "0") return "";
    const levels = lists.levels.get(list) ?? [];
    const depth = Number(level);
    const counts = countsOf.get(levels) ?? [];
    const countAt = (index: number) => counts[index] ?? levels[index]?.start ?? 1;
    countsOf.set(levels, [
      ...Array.from({ length: depth }, (_, index) => countAt(index)),
      counts[depth] === undefined ? countAt(depth) : counts[depth] + 1,
    ]);
    const { format = "bullet", pattern = "", isLegal } = levels[depth] ?? {};
    if (format === "bullet") return "-";
    const shown = countsOf.get(levels) ?? [];
    return pattern.replace(/%(\d)/g, (_, digit) =>
      written(shown[digit - 1] ?? 1, isLegal ? "decimal" : levels[digit - 1]?.format),
    );
  };
}

function resolvePlace(place: ListPlace, styles: Lists["styles"]): ListPlace {
  const named = { ...place };
  const seen = new Set<string>();
  for (let style = place.style; style && !seen.has(style); style = styles.get(style)?.style) {
    seen.add(style);
    named.list ??= styles.get(style)?.list;
    named.level ??= styles.get(style)?.level;
  }
  return named;
}

function readLists(numbering: string): Lists["levels"] {
  const levelsOf = new Map<string, Level[]>();
  const lists = new Map<string, Level[]>();
  if (!numbering) return lists;
  let levels: Level[] = [];
  let list = "";
  let level: Level | undefined;
  visitXml(numbering, {
    open(name, attributes) {
      const value = attributes["w:val"] ?? "";
      if (name === "abstractNum") {
        levels = [];
        levelsOf.set(attributes["w:abstractNumId"] ?? "", levels);
      }
      if (name === "num") list = attributes["w:numId"] ?? "";
      if (name === "abstractNumId") levels = levelsOf.get(value) ?? [];
      // A list that begins anew, or looks otherwise, counts for itself.
      if (name === "lvlOverride") levels = [...levels];
      if (name === "abstractNumId" || name === "lvlOverride") lists.set(list, levels);
      if (name === "lvl" || name === "lvlOverride") {
        const index = Number(attributes["w:ilvl"]);
        level = { start: 1, format: "decimal", pattern: "", ...levels[index] };
        levels[index] = level;
      }
      if (!level) return;
      if (name === "start" || name === "startOverride") level.start = Number(value);
      if (name === "numFmt") level.format = value;
      if (name === "lvlText") level.pattern = value;
      if (name === "isLgl") level.isLegal = value !== "0";
    },
  });
  return lists;
}

function readStyles(styles: string): Lists["styles"] {
  const places = new Map<string, ListPlace>();
  if (!styles) return places;
  let place: ListPlace = {};
  visitXml(styles, {
    open(name, attributes) {
      if (name === "style") {
        place = {};
        places.set(attributes["w:styleId"] ?? "", place);
      }
      if (name === "basedOn") place.style = attributes["w:val"];
      if (name === "numId") place.list = attributes["w:val"];
      if (name === "ilvl") place.level = attributes["w:val"];
    },
  });
  return places;
}

const romanDigits: [number, string][] = [
  [1000, "m"],
  [900, "cm"],
  [500, "d"],
  [400, "cd"],
  [100, "c"],
  [90, "xc"],
  [50, "l"],
  [40, "xl"],
  [10, "x"],
  [9, "ix"],
  [5, "v"],
  [4, "iv"],
  [1, "i"],
];

function written(count: number, format = "decimal"): string {
  if (format.startsWith("upper")) return written(count, format.replace("upper", "lower")).toUpperCase();
  if (format === "lowerRoman") {
    const [value, digits] = romanDigits.find(([value]) => value <= count) ?? [];
    return value ? digits + written(count - value, format) : "";
  }
  if (format === "lowerLetter") {
    // After "z" comes "aa", then "bb".
    return String.fromCharCode(97 + ((count - 1) % 26)).repeat(Math.ceil(count / 26));
  }
  if (format === "decimalZero") return `${count}`.padStart(2, "0");
  if (format === "ideographTraditional") return "甲乙丙丁戊己庚辛壬癸"[count - 1] ?? `${count}`;
  return /^(chinese|taiwanese|japanese)Counting/.test(format) ? inChinese(count) : `${count}`;
}

/** 12 is 十二, and 105 is 一百零五. */
function inChinese(count: number): string {
  const digits = [...`${count}`].map((digit, index, { length }) =>
    digit === "0" ? "零" : "零一二三四五六七八九".charAt(Number(digit)) + " 十百千".charAt(length - 1 - index).trim(),
  );
  return digits.join("").replace(/零+$/, "").replace(/零+/, "零").replace(/^一十/, "十");
}
