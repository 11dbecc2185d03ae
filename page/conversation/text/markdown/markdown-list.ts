// Lists are flat: `data-indent` tells how many blanks stand before an item's marker, and the styles set it in by them.
import { listLine } from "./markdown-blocks.ts";
import { appendInlineContent } from "./markdown-inline.ts";

export function createList(tag: "ul" | "ol", lines: readonly string[]): HTMLElement {
  const list = document.createElement(tag);
  for (const line of lines) {
    const [marker, blanks = "", number] = listLine.exec(line)!;
    const item = document.createElement("li");
    if (blanks !== "") setIndent(item, blanks.replaceAll("\t", "    ").length);
    if (number !== undefined) item.value = Number(number);
    appendInlineContent(item, line.slice(marker.length));
    list.append(item);
  }
  if (list instanceof HTMLOListElement) showItemNumbers(list);
  return list;
}

function setIndent(item: HTMLElement, indent: number): void {
  item.dataset.indent = String(indent);
  item.style.setProperty("--indent", String(indent));
}

export const itemIndent = (item: Element) => Number(item.getAttribute("data-indent"));

/** The numbers of a list's items, counted level by level; the first item of a level brings its own. */
export function itemNumbers(list: HTMLOListElement): number[] {
  const levels: { indent: number; number: number }[] = [];
  return [...list.children].map((item, index) => {
    const indent = itemIndent(item);
    while ((levels.at(-1)?.indent ?? 0) > indent) levels.pop();
    const level = levels.at(-1);
    if (level?.indent === indent) return ++level.number;
    const own = item.getAttribute("value") ?? (index === 0 ? list.start : 1);
    levels.push({ indent, number: Number(own) });
    return Number(own);
  });
}

/** Brings the numbers that people see in line with `itemNumbers`, where the browser would count otherwise. */
export function showItemNumbers(list: HTMLOListElement): void {
  const numbers = itemNumbers(list);
  if (numbers[0] !== undefined && numbers[0] !== list.start) list.start = numbers[0];
  const hasLevels = list.querySelector(":scope > [data-indent]") !== null;
  for (const [index, item] of [...list.children].entries()) {
    if (hasLevels) item.setAttribute("value", String(numbers[index]));
    else item.removeAttribute("value");
  }
}
