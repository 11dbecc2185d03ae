import { appendInlineContent } from "./markdown-inline.ts";

export type ColumnAlignment = "left" | "center" | "right" | undefined;

const delimiter = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/;
/** Short rows are filled up with empty cells, but a small text must not make millions of them. */
const mostFilledCells = 10_000;
const pipe = /(?<!\\)\|/;

export const isTableRow = (line: string) => pipe.test(line);

/** Whether the line stands between a table's header and its body; hyphens without a pipe are text. */
export const isTableDelimiter = (line: string) => line.includes("|") && delimiter.test(line.trim());

/** The cells of a row; a pipe after a backslash belongs to its cell. */
function cellsOf(line: string): string[] {
  const cells = line.trim().split(pipe);
  if (cells[0] === "") cells.shift();
  if (cells.at(-1) === "") cells.pop();
  return cells.map((cell) => cell.trim().replaceAll("\\|", "|"));
}

export function parseTableAlignment(line: string): ColumnAlignment[] {
  return cellsOf(line).map((cell) => {
    const right = cell.endsWith(":");
    if (cell.startsWith(":")) return right ? "center" : "left";
    return right ? "right" : undefined;
  });
}

export function createTable([header = "", delimiterLine = "", ...rows]: readonly string[]): HTMLElement {
  const wrap = document.createElement("div");
  wrap.className = "md-table-wrap";
  wrap.tabIndex = 0;
  const table = document.createElement("table");
  table.className = "md-table";
  const names = cellsOf(header);
  const alignments = parseTableAlignment(delimiterLine);

  let fillLeft = mostFilledCells;
  const appendRow = (section: HTMLTableSectionElement, tag: "th" | "td", cells: readonly string[]) => {
    // `insertRow` counts the rows before it each time.
    const row = section.appendChild(document.createElement("tr"));
    const width = Math.min(names.length, cells.length + fillLeft);
    fillLeft -= Math.max(0, width - cells.length);
    for (let column = 0; column < width; column++) {
      const cell = document.createElement(tag);
      const alignment = alignments[column];
      if (alignment) cell.style.textAlign = alignment;
      appendInlineContent(cell, cells[column] ?? "");
      row.append(cell);
    }
  };
  appendRow(table.createTHead(), "th", names);
  const body = table.createTBody();
  for (const row of rows) appendRow(body, "td", cellsOf(row));
  wrap.append(table);
  return wrap;
}
