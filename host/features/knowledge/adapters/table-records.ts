// The form of a table's rows. Answers read it back, so its headings and field lines are fixed.
import { oneLine } from "../../../../shared/text/one-line.ts";

export type Row = readonly string[];

/** One name for each column: filled, unique, and without the ": " that ends a name in a field line. */
export function normalizeHeaders(cells: Row, columnCount: number): string[] {
  const headers = new Set<string>();
  for (let column = 0; column < columnCount; column++) {
    const name = oneLine(cells[column] ?? "").replace(/: ?/g, "：") || `Column ${column + 1}`;
    let header = name;
    for (let number = 2; headers.has(header); number++) header = `${name} (${number})`;
    headers.add(header);
  }
  return [...headers];
}

export function rowHeading(index: number, title: string): string {
  return `## Row ${String(index + 1).padStart(4, "0")} - ${title}`;
}

/** One line for each cell that has a value. */
export function fieldLines(headers: Row, row: Row): string[] {
  return headers.flatMap((header, column) => {
    const value = oneLine(row[column] ?? "");
    return value ? [`- ${header}: ${value}`] : [];
  });
}
