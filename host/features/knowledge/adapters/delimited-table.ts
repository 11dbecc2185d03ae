import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { shorten } from "../../../core/cut-text.ts";
import { textAdapter } from "../conversion/adapter.ts";
import { ready } from "../conversion/source-quality.ts";
import { fieldLines, normalizeHeaders, type Row, rowHeading } from "./table-records.ts";

const PREVIEW_ROWS = 20;
/** Below 10,000, since a row's heading is read back with four digits. */
const ROW_RECORD_LIMIT = 5_000;
const VALUE_LIMIT = 2_000;
const RECORD_LIMIT = 8_000;
const SAMPLED_ROWS = 50;

export const normalize = textAdapter((text, { extension }) => {
  const [headerRow = [], ...rows] = extension === ".tsv" ? parseDelimitedRows(text, "\t") : parseCsv(text);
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

/** Where the comma marks decimals, programs put semicolons or tabs between the cells. Some say so in a first line. */
export function parseCsv(text: string): Generator<Row> {
  const [line, declared] = /^sep=([,;\t])\r?\n/.exec(text) ?? [];
  if (line && declared) return parseDelimitedRows(text.slice(line.length), declared);
  // Of two that fit equally well the comma loses: "Tea;1,50" is likelier than a semicolon in every row by chance.
  const delimiter = [",", ";", "\t"].reduce((best, next) =>
    evenRows(text, next) >= Math.max(1, evenRows(text, best)) ? next : best,
  );
  return parseDelimitedRows(text, delimiter);
}

/** How many of the first rows the delimiter splits into one and the same number of cells, if that is most of them. */
function evenRows(text: string, delimiter: string): number {
  const lengths: number[] = [];
  for (const { length } of parseDelimitedRows(text, delimiter)) {
    if (lengths.push(length) === SAMPLED_ROWS) break;
  }
  const most = Math.max(0, ...lengths.map((one) => lengths.filter((other) => other === one && one > 1).length));
  return most > lengths.length / 2 ? most : 0;
}

/** A quote opens quoting only at the start of a cell; elsewhere it is a character, as in 27" monitor. */
export function* parseDelimitedRows(content: string, delimiter: string): Generator<Row> {
  const cell = new RegExp(`(?: *"([^"]*(?:""[^"]*)*)"?)?([^${delimiter}\\r\\n]*)(${delimiter}|\\r\\n?|\\n|$)`, "gy");
  let row: string[] = [];
  for (const [, quoted = "", plain, end] of content.matchAll(cell)) {
    row.push((quoted.replaceAll('""', '"') + plain).trim());
    if (end === delimiter) continue;
    if (row.some(Boolean)) yield row;
    row = [];
  }
}

function renderMarkdownTable(headers: Row, rows: readonly Row[]): string {
  if (headers.length === 0) return "(empty table)";
  const line = (cells: Row) => `| ${headers.map((_, column) => escapeCell(cells[column] ?? "")).join(" | ")} |`;
  return [headers, headers.map(() => "---"), ...rows].map(line).join("\n");
}

const escapeCell = (cell: string) => shorten(oneLine(cell), VALUE_LIMIT).replaceAll("|", "\\|");

function renderRowRecord(headers: Row, titleColumn: number, row: Row, index: number): string {
  const title = row[titleColumn] || row.slice(1).find(Boolean) || row[0] || `Row ${index + 1}`;
  const fields = fieldLines(
    headers,
    row.map((value) => shorten(value, VALUE_LIMIT)),
  );
  return shorten(`${rowHeading(index, shorten(oneLine(title), 120))}\n\n${fields.join("\n")}`, RECORD_LIMIT);
}

function findTitleColumnIndex(headers: Row): number {
  const named = headers.findIndex((header) => /名称|标题|\b(?:title|name)\b/i.test(header));
  if (named >= 0) return named;
  return Math.max(
    0,
    headers.findIndex((header) => !/^(?:id|序号|编号|no\.?|index)$/i.test(header)),
  );
}
