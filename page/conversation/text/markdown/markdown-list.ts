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
  if (list instanceof HTMLOListElement) showItemNumbers(list);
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

/**
 * Items are counted level by level: down where the second one's number is the next lower. The first item of a level
 * brings its number, and so does one that leaves some out.
 */
function readNumbers(list: HTMLOListElement): ItemNumber[] {
  const levels: { indent: number; number: number; step?: 1 | -1 }[] = [];
  return [...list.children].map((item, index) => {
    const indent = itemIndent(item);
    const own = Number(item.getAttribute("data-number") ?? Number.NaN);
    while ((levels.at(-1)?.indent ?? 0) > indent) levels.pop();
    const level = levels.at(-1);
    if (level?.indent === indent) {
      level.step ??= own === level.number - 1 ? -1 : 1;
      const next = level.number + level.step;
      const isOwn = level.step < 0 ? own <= next : own > next;
      level.number = isOwn ? own : next;
      return { number: level.number, isOwn };
    }
    const number = Number.isNaN(own) ? (index === 0 ? list.start : 1) : own;
    levels.push({ indent, number });
    return { number, isOwn: index > 0 };
  });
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
