// A PDF knows no tables, and leaves their empty cells out: what stands in a column is told by its place alone.
import type { Cell } from "./pdf-text.ts";

type Column = Pick<Cell, "left" | "right">;

/** In units of the font size. */
const NEXT_ROW = 5;

/** The text of each line, and of each row of a table with all its cells. */
export function withTables(lines: readonly Cell[][]): string[] {
  const texts: string[] = [];
  const addLines = (more: readonly Cell[][]) => texts.push(...more.map(textOf));
  let done = 0;
  for (let at = 0; at < lines.length; at++) {
    if (lines[at]!.length < 3) continue;
    const [from, end] = tableAround(lines, at, done);
    const rows = lines.slice(from, end);
    const columns = withHeadings(columnsOf(rows), rows);
    if (rows.filter(({ length }) => length > 1).length < 2) continue;
    addLines(lines.slice(done, from));
    texts.push(...rows.map((row) => rowText(row, columns)));
    done = end;
    at = end - 1;
  }
  addLines(lines.slice(done));
  return texts;
}

const textOf = (cells: readonly Cell[]) => cells.map(({ text }) => text).join(" ");

function rowText(row: readonly Cell[], columns: readonly Column[]): string {
  // What spans several columns, such as a title, stands in the first of them.
  const cells = Object.groupBy(row, (cell) => columns.findIndex((column) => overlap(cell, column)));
  return `| ${columns.map((_, index) => textOf(cells[index] ?? [])).join(" | ")} |`;
}

/** The end and the start of the table to which the row belongs. */
function tableAround(lines: readonly Cell[][], row: number, first: number): [from: number, end: number] {
  let [from, end] = [row, row + 1];
  const belongs = ([cell, ...others]: readonly Cell[] = []) => {
    const rows = lines.slice(from, end);
    const isNear = cell && rows.some(([one]) => Math.abs(cell.height - one!.height) < NEXT_ROW * cell.size);
    // A line of the text around a table is wider than its columns.
    return isNear && (others.length > 0 || columnsOf(rows).filter((one) => overlap(cell, one)).length < 2);
  };
  while (belongs(lines[end])) end++;
  while (from > first && belongs(lines[from - 1])) from--;

  // A short line of that text is left outside.
  const isApart = ([cell, ...others]: readonly Cell[], side: 1 | -1) =>
    others.length === 0 &&
    lines
      .slice(from, end)
      .flat()
      .every((one) => one === cell || (one.left > cell!.left - cell!.size && (cell!.height - one.height) * side > 0));
  while (isApart(lines[from]!, 1)) from++;
  while (isApart(lines[end - 1]!, -1)) end--;
  return [from, end];
}

function columnsOf(rows: readonly Cell[][]): Column[] {
  const columns: Column[] = [];
  for (const { left, right } of rows.flat()) {
    const [column, ...others] = columns.filter((column) => overlap({ left, right }, column));
    if (!column) columns.push({ left, right });
    else if (others.length === 0) {
      column.left = Math.min(column.left, left);
      column.right = Math.max(column.right, right);
    }
  }
  return columns.sort((one, other) => one.left - other.left);
}

/** A heading at the left of its column and short numbers at the right don't overlap. */
function withHeadings(columns: readonly Column[], rows: readonly Cell[][]): Column[] {
  const headings = rows.find(({ length }) => length > 1) ?? [];
  const isIn = (row: readonly Cell[], column: Column) => row.some((cell) => overlap(cell, column));
  const joined: Column[] = [];
  for (const column of columns) {
    const before = joined.at(-1);
    const isHeadingOnly = before && isIn(headings, before) && rows.filter((row) => isIn(row, before)).length === 1;
    if (isHeadingOnly && !isIn(headings, column)) before.right = column.right;
    else joined.push({ ...column });
  }
  return joined;
}

const overlap = (one: Column, other: Column) => one.left < other.right && other.left < one.right;
