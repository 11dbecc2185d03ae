// Turns an edited element tree back into the Markdown that it shows. Text is written as it stands, without escapes.

import { backtickFence } from "../../../../shared/text/backtick-fence.ts";
import { itemBox, itemIndent, itemNumbers } from "../markdown/markdown-list.ts";

type List = HTMLUListElement | HTMLOListElement;

const isBlock = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && node.matches("div, p, h1, h2, h3, h4, h5, h6, ul, ol, blockquote, pre, table, hr");
const isList = (node: Node): node is List => node instanceof HTMLUListElement || node instanceof HTMLOListElement;

type Part = HTMLElement | Node[];

/** A block as it stood in the source, and as it looked when it was mounted. */
export interface BlockSource {
  text: string;
  /** The line breaks between it and the block before. */
  gap: string;
  before: Node | null;
  mounted: Node;
}

/** The Markdown of everything inside an element. A block that nobody has edited is written as it stood. */
export function blocks(parent: Element, sources: ReadonlyMap<unknown, BlockSource> = new Map()): string {
  let markdown = "";
  let previous: Part = [];
  for (const part of partsOf(parent)) {
    const source = sources.get(part);
    const text = Array.isArray(part)
      ? part
          .map(inline)
          .join("")
          .replace(/^\n+|\n+$/g, "")
      : source?.mounted.isEqualNode(part)
        ? source.text
        : block(part);
    if (text.trim() === "") continue;
    const usualGap = isListBelowOther(previous, part) ? "\n" : "\n\n";
    if (markdown !== "") markdown += source?.before === previous ? source.gap : usualGap;
    markdown += text;
    previous = part;
  }
  return markdown;
}

/** Bullets below a numbered item are a list of their own, which stands right under it. */
function isListBelowOther(above: Part, part: Part): boolean {
  return (
    above instanceof Node && part instanceof Node && isList(above) && isList(part) && above.tagName !== part.tagName
  );
}

/** The blocks of an element; inline nodes between them, such as text typed into an empty editor, make a paragraph. */
function partsOf(parent: Element): Part[] {
  const parts: Part[] = [];
  for (const node of parent.childNodes) {
    const run = parts.at(-1);
    if (isBlock(node)) parts.push(node);
    else if (Array.isArray(run)) run.push(node);
    else parts.push([node]);
  }
  return parts;
}

export function block(element: HTMLElement, depth = 0): string {
  if (isList(element)) return list(element, depth);
  if (element instanceof HTMLHeadingElement) return `${"#".repeat(Number(element.tagName[1]))} ${inlineLine(element)}`;
  if (element instanceof HTMLPreElement) return fencedCode(element);
  if (element instanceof HTMLTableElement) return table(element);
  if (element instanceof HTMLHRElement) return "---";
  const inner = blocks(element);
  return element.matches("blockquote") ? inner.replace(/^/gm, "> ") : inner;
}

function list(element: List, depth: number): string {
  const numbers = element instanceof HTMLOListElement ? itemNumbers(element) : undefined;
  const lines = [...element.children].flatMap((item, index) => {
    // Browsers put a list that was set in beside its item, not into it.
    if (isList(item)) return list(item, depth + 1);
    const nested = [...item.children].filter(isList);
    const text = oneLine([...item.childNodes].filter((node) => !isList(node)));
    const indent = "  ".repeat(depth) + " ".repeat(itemIndent(item));
    return [
      `${indent}${numbers ? `${numbers[index]}.` : "-"} ${itemBox(item)}${text}`,
      ...nested.map((inner) => list(inner, depth + 1)),
    ];
  });
  return lines.join("\n");
}

function fencedCode(element: HTMLPreElement): string {
  const code = element.querySelector("code") ?? element;
  const text = inlineContent(code);
  const language = [...code.classList].find((name) => name.startsWith("language-"))?.slice("language-".length) ?? "";
  const fence = backtickFence(text);
  return `${fence}${language.replaceAll("\u00a0", " ")}\n${text}\n${fence}`;
}

function table(element: HTMLTableElement): string {
  const rows = [...element.rows].map((row) => [...row.cells].map((cell) => inlineLine(cell).replaceAll("|", "\\|")));
  rows.splice(1, 0, rows[0]?.map(() => "---") ?? []);
  return rows.map((cells) => `| ${cells.join(" | ")} |`).join("\n");
}

const marks: Readonly<Record<string, string>> = { STRONG: "**", B: "**", EM: "*", I: "*", CODE: "`" };

export function inline(node: Node): string {
  if (node instanceof Text) return node.data;
  if (!(node instanceof Element)) return "";
  if (node instanceof HTMLBRElement) return "\n";
  const text = inlineContent(node);
  if (node instanceof HTMLAnchorElement) {
    const { markdownHref = node.getAttribute("href") ?? "", markdownImage } = node.dataset;
    return `${markdownImage === undefined ? "" : "!"}[${text}](${markdownHref})`;
  }
  if (node.tagName === "CODE" && text.includes("`")) return `\`\` ${text} \`\``;
  const mark = marks[node.tagName] ?? "";
  return mark + text + mark;
}

const inlineContent = (element: Element) => [...element.childNodes].map(inline).join("");

/** For places that end with their line: a heading, an item, a cell. */
const inlineLine = (element: Element) => oneLine([...element.childNodes]);
const oneLine = (nodes: readonly Node[]) => nodes.map(inline).join("").trim().replace(/\n+/g, " ");
