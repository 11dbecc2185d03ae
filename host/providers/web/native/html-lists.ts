// The numbers of a page's lists. Other texts refer to them: "go on with step 4", "as in (b)".

interface OpenList {
  /** The number of the item before; null in a list without numbers. */
  count: number | null;
  /** From each item to the next. */
  step: 1 | -1;
  style: string;
}

const romanDigits = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});
const longestRoman = 3_999;
const deepestLevel = 12;

/** Follows the list tags of a page in their order. */
export class OpenLists {
  readonly #lists: OpenList[] = [];
  readonly #reversedLengths: number[];

  constructor(html: string) {
    this.#reversedLengths = lengthsOfReversedLists(html);
  }

  /** How far an item is indented. Lists can be nested thousands deep by a page that was made to be unreadable. */
  get level(): number {
    return Math.min(Math.max(0, this.#lists.length - 1), deepestLevel);
  }

  open(isNumbered: boolean, attributes: string): void {
    const isReversed = isNumbered && countsDown(attributes);
    const length = isReversed ? this.#reversedLengths.shift() : undefined;
    const step = isReversed ? -1 : 1;
    const count = isNumbered ? (numberIn(attributes, "start") ?? length ?? 1) - step : null;
    this.#lists.push({ count, step, style: /\stype\s*=\s*["']?([ai])\b/i.exec(attributes)?.[1] ?? "" });
  }

  close(): void {
    this.#lists.pop();
  }

  /** As it stands before the next item; empty in a list without numbers. */
  nextNumber(attributes: string): string {
    const list = this.#lists.at(-1);
    if (!list || list.count === null) return "";
    list.count = numberIn(attributes, "value") ?? list.count + list.step;
    return `${written(list.count, list.style)}.`;
  }
}

const countsDown = (attributes: string): boolean =>
  /\sreversed(?![\w-])/i.test(attributes.replace(/"[^"]*"|'[^']*'/g, ""));

/** Such a list begins with the number of its items, which come later. */
function lengthsOfReversedLists(html: string): number[] {
  if (!/\sreversed/i.test(html)) return [];
  const reversed: { items: number }[] = [];
  const open: { items: number }[] = [];
  for (const [, end, name = "", attributes = ""] of html.matchAll(/<(\/?)(ol|ul|li)(?![\w:-])([^<>]*)/gi)) {
    if (name.toLowerCase() === "li") {
      const list = open.at(-1);
      if (!end && list) list.items += 1;
    } else if (end) {
      open.pop();
    } else {
      const list = { items: 0 };
      open.push(list);
      if (name.toLowerCase() === "ol" && countsDown(attributes)) reversed.push(list);
    }
  }
  return reversed.map(({ items }) => items);
}

function numberIn(attributes: string, name: string): number | undefined {
  const value = new RegExp(`\\s${name}\\s*=\\s*["']?(-?\\d{1,6})\\b`, "i").exec(attributes)?.[1];
  return value === undefined ? undefined : Number(value);
}

function written(count: number, style: string): string {
  if (!style || count < 1) return `${count}`;
  const text = style.toLowerCase() === "a" ? inLetters(count) : inRoman(count);
  return style === style.toLowerCase() ? text : text.toUpperCase();
}

/** After z come aa and ab. */
function inLetters(count: number): string {
  const last = String.fromCharCode(97 + ((count - 1) % 26));
  return count > 26 ? inLetters(Math.floor((count - 1) / 26)) + last : last;
}

function inRoman(count: number): string {
  if (count > longestRoman) return `${count}`;
  let left = count;
  return romanDigits
    .map(([digit, value]) => {
      const times = Math.floor(left / value);
      left %= value;
      return digit.repeat(times);
    })
    .join("");
}
