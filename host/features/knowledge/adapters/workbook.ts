/*
 * Turns the sheets of a workbook into Markdown in two forms: records with named fields, or plain
 * rows under the sheet's name. Both first load the shared strings and cell formats, which cells
 * refer to by position, and then parse each sheet into rows of text. A row can have holes where a
 * cell is missing or blank, so code that goes through one has to expect undefined.
 */
import { oneLine } from "../../../../shared/text/one-line.ts";
import { type CellFormat, readCellFormats } from "./cell-formats.ts";
import { type ListZipXml, officeAdapter, partsInOrder } from "./office-file.ts";
import { fieldLines, normalizeHeaders, type Row, rowHeading } from "./table-records.ts";
import { visitXml, type XmlVisitor } from "./visit-xml.ts";

const empty = "## Sheets\n\nNo readable worksheet text found.";

export const normalize = officeAdapter("xlsx", empty, async (listZipXml) => {
  const rowsOf = await rowReader(listZipXml);
  const sheets = await listZipXml(/^xl\/(?:worksheets\/[^/]+|sheet\d*)\.xml$/);
  return sheets.map((xml, index) => renderSheet(index + 1, rowsOf(xml)));
});

export const read = officeAdapter("xlsx", empty, async (listZipXml) => {
  const rowsOf = await rowReader(listZipXml);
  const sheets = await partsInOrder(listZipXml, "xl/workbook.xml", "sheet");
  return sheets.map(({ name, xml }) => {
    // Array.from visits holes, which map would skip, so the default fills them: "a", a hole and
    // "c" give "| a |  | c |".
    const lines = rowsOf(xml).map((row) => `| ${Array.from(row, (cell = "") => cell).join(" | ")} |`);
    return `## Sheet ${name}\n\n${lines.join("\n")}`.trimEnd();
  });
});

async function rowReader(listZipXml: ListZipXml): Promise<(sheet: string) => Row[]> {
  const sharedStrings = (await listZipXml(/^xl\/sharedstrings\.xml$/)).flatMap(readSharedStrings);
  const [styles] = await listZipXml(/^xl\/styles\.xml$/);
  const [workbook] = await listZipXml(/^xl\/workbook\.xml$/);
  const formats = readCellFormats(styles, workbook);
  return (sheet) => parseRows(sheet, sharedStrings, formats);
}

function renderSheet(number: number, filledRows: readonly Row[]): string {
  if (filledRows.length === 0) return `## Sheet ${number}\n\nNo readable rows found.`;
  // Sheets often open with a title, which stands in one cell.
  const headerIndex = Math.max(
    0,
    filledRows.findIndex((row) => row.filter(Boolean).length > 1),
  );
  // The rows [Budget], [Name, Sum], [Rent, 600] give the title "Budget", the header "Name, Sum"
  // and one record. If no row has two filled cells, the first row is the header.
  const titles = filledRows.slice(0, headerIndex).flatMap((row) => row.filter(Boolean));
  const [headerRow = [], ...rows] = filledRows.slice(headerIndex);
  // The widest row counts, not the header, so that fieldLines finds a name for each cell.
  const columnCount = rows.reduce((most, { length }) => Math.max(most, length), headerRow.length);
  const headers = normalizeHeaders(headerRow, columnCount);
  const profile = `Rows: ${rows.length}\nColumns: ${columnCount}\nHeaders: ${headers.join(", ")}`;
  const records = rows.map((row, index) =>
    [rowHeading(index, row.find(Boolean) ?? ""), ...fieldLines(headers, row)].join("\n"),
  );
  return [`## Sheet ${number}`, ...titles, profile, `Row records: ${rows.length}`, ...records].join("\n\n");
}

function readSharedStrings(xml: string): string[] {
  const strings: string[] = [];
  // Cells point into this list by position, so an element without text must add its empty string
  // too.
  visitXml(
    xml,
    richTexts("si", (text) => strings.push(text)),
  );
  return strings;
}

/** Joins the runs of each such element, without its phonetic hints. */
function richTexts(element: string, onText: (text: string) => void): Required<XmlVisitor> {
  // This state lasts across elements, so one visitor has to receive both the open and the close
  // events, in document order.
  let joined = "";
  let isPhonetic = false;
  return {
    open(name) {
      if (name === element) joined = "";
      if (name === "rPh") isPhonetic = true;
    },
    close(name, text) {
      if (name === "rPh") isPhonetic = false;
      if (name === "t" && !isPhonetic) joined += text;
      if (name === element) onText(joined);
    },
  };
}

/** The rows that hold something. Programs leave empty cells out, so each cell is placed by its reference. */
function parseRows(xml: string, sharedStrings: readonly string[], formats: readonly CellFormat[]): Row[] {
  const rows: Row[] = [];
  let row: string[] = [];
  // A first cell without a reference then lands in column 0.
  let column = -1;
  let cell: Record<string, string> = {};
  const textOf = (stored: string) => {
    const { t: type = "n", s: style = 0 } = cell;
    if (type === "s") return sharedStrings[Number.parseInt(stored, 10)] ?? "";
    if (type === "b") return stored === "1" ? "TRUE" : "FALSE";
    // A format that is missing or gives an empty text leaves the stored value as it is.
    return (type === "n" && formats[Number(style)]?.(stored)) || stored;
  };
  // A carriage return is stored in an escape of its own.
  const setCell = (text: string) => {
    // Blank text is never assigned, so a row of blanks keeps length 0 and is dropped at its end.
    if (text.trim()) row[column] = oneLine(text.replaceAll("_x000D_", " "));
  };
  const inlineStrings = richTexts("is", setCell);
  visitXml(xml, {
    open(name, attributes) {
      inlineStrings.open(name, attributes);
      if (name !== "c") return;
      // A cell without a usable reference stands right after the one before it.
      column = columnOf(attributes.r ?? "") ?? column + 1;
      cell = attributes;
    },
    close(name, text) {
      inlineStrings.close(name, text);
      // A formula stands for its result until that is calculated. A calculated text can be empty.
      if (name === "f" && text && cell.t !== "str") setCell(`=${text}`);
      // The value follows the formula within a cell, so a value that isn't blank replaces the
      // formula set above.
      if (name === "v") setCell(textOf(text));
      if (name !== "row") return;
      if (row.length > 0) rows.push(row);
      row = [];
      column = -1;
    },
  });
  return rows;
}

/** 0 for "A1", 27 for "AB7". */
function columnOf(reference: string): number | undefined {
  // For "AB7", A gives 1 and B gives 1 * 26 + 2 = 28; less one, that is 27. Without capital
  // letters in front the result is undefined, and the caller counts on from the last column.
  const letters = /^[A-Z]{1,3}/.exec(reference)?.[0];
  return letters ? [...letters].reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0) - 1 : undefined;
}
