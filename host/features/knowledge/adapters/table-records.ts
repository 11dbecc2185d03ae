// The form of a table's rows. Answers read it back, so its headings and field lines are fixed.
import { oneLine } from "../../../../shared/text/one-line.ts";

export type Row = readonly string[];

/** One name for each column: filled, unique, and without the ": " that ends a name in a field line. */
export function normalizeHeaders(cells: Row, columnCount: number): string[] {
  const headers = new Set<string>();
  /** The last number that each name was given. */
  const numbers = new Map<string, number>();
  for (let column = 0; column < columnCount; column++) {
    const name = oneLine(cells[column] ?? "").replace(/: ?/g, "：") || `Column ${column + 1}`;
    let header = name;
    let number = numbers.get(name) ?? 1;
    while (headers.has(header)) header = `${name} (${++number})`;
    numbers.set(name, number);
    headers.add(header);
  }
  return [...headers];
}

export function rowHeading(index: number, title: string): string {
  return `## Row ${String(index + 1).padStart(4, "0")} - ${title}`;
}

/** One line for each cell that has a value. */
export function fieldLines(headers: Row, row: Row): string[] {
  // One stray value far to the right makes a table thousands of columns wide, but not its other rows.
  return row.flatMap((cell, column) => {
    const value = oneLine(cell);
    return value ? [`- ${headers[column]}: ${value}`] : [];
  });
}
