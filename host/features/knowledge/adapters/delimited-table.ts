/*
 * Turns CSV or TSV text into Markdown: a profile, a preview table and row records. The first
 * parsed row supplies the headers and later rows are data. Counts in the profile cover the whole
 * table, while preview and records are cut separately, each with its own notice.
 */
import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { shorten } from "../../../core/cut-text.ts";
import { parseCsv, parseDelimitedRows } from "../../../core/delimited-rows.ts";
import { textAdapter } from "../conversion/adapter.ts";
import { ready } from "../conversion/source-quality.ts";
import { fieldLines, normalizeHeaders, type Row, rowHeading } from "./table-records.ts";

const PREVIEW_ROWS = 20;
/** Below 10,000, since a row's heading is read back with four digits. */
const ROW_RECORD_LIMIT = 5_000;
const VALUE_LIMIT = 2_000;
const RECORD_LIMIT = 8_000;

export const normalize = textAdapter((text, { extension }) => {
  const table = extension === ".tsv" ? parseDelimitedRows(text, "\t") : parseCsv(text);
  const [headerRow = [], ...rows] = Array.from(table, ({ cells }) => cells);
  // The widest row sets the width: two headers over a row of four cells give 4.
  const columnCount = rows.reduce((most, { length }) => Math.max(most, length), headerRow.length);
  const headers = normalizeHeaders(headerRow, columnCount);
  const titleColumn = findTitleColumnIndex(headers);
  const records = rows
    .slice(0, ROW_RECORD_LIMIT)
    .map((row, index) => renderRowRecord(headers, titleColumn, row, index));
  const isCut = records.length < rows.length;

  const notices: SourceNotice[] = [];
  if (rows.length > PREVIEW_ROWS) notices.push({ code: "preview_limited", values: { count: PREVIEW_ROWS } });
  if (isCut) notices.push({ code: "rows_limited", values: { count: ROW_RECORD_LIMIT } });
  const profile = [
    `Rows: ${rows.length}`,
    `Columns: ${columnCount}`,
    `Headers: ${headers.join(", ") || "(none)"}`,
    `Row records: ${records.length}${isCut ? ` of ${rows.length}` : ""}`,
  ];
  const preview = renderMarkdownTable(headers, rows.slice(0, PREVIEW_ROWS));
  const blocks = ["## Table Profile", profile.join("\n"), "## Preview", preview, "## Row Records", ...records];
  return { markdownBody: blocks.join("\n\n"), quality: ready(...notices) };
});

function renderMarkdownTable(headers: Row, rows: readonly Row[]): string {
  if (headers.length === 0) return "(empty table)";
  // Walking the headers, not the cells, gives short rows blank cells and keeps the column count
  // equal.
  const line = (cells: Row) => `| ${headers.map((_, column) => escapeCell(cells[column] ?? "")).join(" | ")} |`;
  return [headers, headers.map(() => "---"), ...rows].map(line).join("\n");
}

/**
 * Pipes are escaped after shortening, so the cut can't split a backslash from its pipe.
 */
const escapeCell = (cell: string) => shorten(oneLine(cell), VALUE_LIMIT).replaceAll("|", "\\|");

function renderRowRecord(headers: Row, titleColumn: number, row: Row, index: number): string {
  // Empty cells fall through: with title column 1, the row "7", "", "Oslo" is titled "Oslo", and a
  // wholly blank first row "Row 1".
  const title = row[titleColumn] || row.slice(1).find(Boolean) || row[0] || `Row ${index + 1}`;
  const fields = fieldLines(
    headers,
    row.map((value) => shorten(value, VALUE_LIMIT)),
  );
  return shorten(`${rowHeading(index, shorten(oneLine(title), 120))}\n\n${fields.join("\n")}`, RECORD_LIMIT);
}

function findTitleColumnIndex(headers: Row): number {
  // The English words must stand alone: "File name" matches, "filename" and "file_name" don't.
  const named = headers.findIndex((header) => /名称|标题|\b(?:title|name)\b/i.test(header));
  if (named >= 0) return named;
  // "ID, City" gives 1; if every header is a mere identifier, -1 becomes 0.
  return Math.max(
    0,
    headers.findIndex((header) => !/^(?:id|序号|编号|no\.?|index)$/i.test(header)),
  );
}
