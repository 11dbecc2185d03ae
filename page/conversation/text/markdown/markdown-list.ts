// Lists are flat: `data-indent` tells how many blanks stand before an item's marker, and the styles set it in by them.
import { listLine } from "./markdown-blocks.ts";
import { appendInlineContent } from "./markdown-inline.ts";

export function createList(tag: "ul" | "ol", lines: readonly string[]): HTMLElement {
  const list = document.createElement(tag);
  for (const line of lines) {
    const [marker, blanks = "", number] = listLine.exec(line)!;
    const item = document.createElement("li");
    if (blanks !== "") setIndent(item, blanks.replaceAll("\t", "    ").length);
    if (number !== undefined) item.dataset.number = number;
    const text = line.slice(marker.length);
    const [box = "", tick] = (tag === "ul" && /^\[([ xX])\]\s+/.exec(text)) || [];
    // The styles draw the box in place of the bullet.
    if (tick) item.dataset.task = tick === " " ? "open" : "done";
    appendInlineContent(item, text.slice(box.length));
    list.append(item);
  }
  if (list instanceof HTMLOListElement) {
    noteCountdowns(list);
    showItemNumbers(list);
  }
  return list;
}

function setIndent(item: HTMLElement, indent: number): void {
  item.dataset.indent = String(indent);
  item.style.setProperty("--indent", String(indent));
}

/** The box of a task as its source has it. */
export const itemBox = (item: Element): string =>
  ({ open: "[ ] ", done: "[x] " })[item.getAttribute("data-task") ?? ""] ?? "";

export const itemIndent = (item: Element) => Number(item.getAttribute("data-indent"));

interface ItemNumber {
  number: number;
  /** It doesn't follow from the items above. */
  isOwn: boolean;
}

export const itemNumbers = (list: HTMLOListElement): number[] => readNumbers(list).map(({ number }) => number);

const ownNumber = (item: Element) => Number(item.getAttribute("data-number") ?? Number.NaN);

/** The items that are counted together: neighbours on one level, whatever is set in between them. */
function levelsOf(list: HTMLOListElement): Element[][] {
  const levels: Element[][] = [];
  const open: { indent: number; items: Element[] }[] = [];
  for (const item of list.children) {
    const indent = itemIndent(item);
    while ((open.at(-1)?.indent ?? 0) > indent) open.pop();
    let level = open.at(-1);
    if (level?.indent !== indent) {
      level = { indent, items: [] };
      open.push(level);
      levels.push(level.items);
    }
    level.items.push(item);
  }
  return levels;
}

/** The last number of the countdown that an item came with. It stays when items are added or removed above it. */
const countdownEnds = new WeakMap<Element, number>();

function noteCountdowns(list: HTMLOListElement): void {
  for (const level of levelsOf(list)) {
    const numbers = level.map(ownNumber);
    const countsDown = numbers.length > 1 && numbers.every((number, index) => number === numbers[0]! - index);
    if (countsDown) for (const item of level) countdownEnds.set(item, numbers.at(-1)!);
  }
}

/** Items are counted level by level. The first item of a level brings its number, and so does one that leaves some out. */
function readNumbers(list: HTMLOListElement): ItemNumber[] {
  const numbers = new Map<Element, ItemNumber>();
  const top = list.firstElementChild;
  for (const level of levelsOf(list)) {
    const end = level.map((item) => countdownEnds.get(item)).find((known) => known !== undefined);
    let next = Number.NaN;
    for (const [index, item] of level.entries()) {
      const own = ownNumber(item);
      let number = Math.max(next, own || 0);
      if (index === 0) number = Number.isNaN(own) ? (item === top ? list.start : 1) : own;
      if (end !== undefined) number = end + level.length - 1 - index;
      numbers.set(item, { number, isOwn: item !== top && number !== next });
      next = number + 1;
    }
  }
  return Array.from(list.children, (item) => numbers.get(item)!);
}

/** Brings the numbers that people see in line with `itemNumbers`, where the browser would count otherwise. */
export function showItemNumbers(list: HTMLOListElement): void {
  const numbers = readNumbers(list);
  if (numbers[0] && numbers[0].number !== list.start) list.start = numbers[0].number;
  const hasLevels = list.querySelector(":scope > [data-indent]") !== null;
  for (const [index, item] of [...list.children].entries()) {
    const { number, isOwn } = numbers[index]!;
    if (!isOwn) item.removeAttribute("data-number");
    if (hasLevels || isOwn) item.setAttribute("value", String(number));
    else item.removeAttribute("value");
  }
}
