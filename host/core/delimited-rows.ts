// Tables as text, in the forms in which spreadsheets save them.

export interface DelimitedRow {
  /** On which line of the text the row begins, from 1. */
  line: number;
  cells: string[];
}

const SAMPLED_ROWS = 50;

/** Where the comma marks decimals, programs put semicolons or tabs between the cells. Some say so in a first line. */
export function parseCsv(text: string): Generator<DelimitedRow> {
  const [line, declared] = /^sep=([,;\t])\r?\n/.exec(text) ?? [];
  if (line && declared) return parseDelimitedRows(text.slice(line.length), declared, 2);
  // Of two that fit equally well the comma loses: "Tea;1,50" is likelier than a semicolon in every row by chance.
  const delimiter = [",", ";", "\t"].reduce((best, next) =>
    evenRows(text, next) >= Math.max(1, evenRows(text, best)) ? next : best,
  );
  return parseDelimitedRows(text, delimiter);
}

/** How many of the first rows the delimiter splits into one and the same number of cells, if that is most of them. */
function evenRows(text: string, delimiter: string): number {
  const lengths: number[] = [];
  for (const { cells } of parseDelimitedRows(text, delimiter)) {
    if (lengths.push(cells.length) === SAMPLED_ROWS) break;
  }
  const most = Math.max(0, ...lengths.map((one) => lengths.filter((other) => other === one && one > 1).length));
  return most > lengths.length / 2 ? most : 0;
}

/**
 * Leaves out rows without any text. A quote opens quoting only at the start of a cell; elsewhere it is a character, as in
 * 27" monitor.
 */
export function* parseDelimitedRows(content: string, delimiter: string, firstLine = 1): Generator<DelimitedRow> {
  const cell = new RegExp(`(?: *"([^"]*(?:""[^"]*)*)"?)?([^${delimiter}\\r\\n]*)(${delimiter}|\\r\\n?|\\n|$)`, "gy");
  let cells: string[] = [];
  let line = firstLine;
  let nextLine = firstLine;
  for (const [, quoted = "", plain, end] of content.matchAll(cell)) {
    cells.push((quoted.replaceAll('""', '"') + plain).trim());
    nextLine += quoted.match(/\r\n?|\n/g)?.length ?? 0;
    if (end === delimiter) continue;
    if (cells.some(Boolean)) yield { line, cells };
    cells = [];
    line = ++nextLine;
  }
}
