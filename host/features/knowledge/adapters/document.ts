import { oneLine } from "../../../../shared/text/one-line.ts";
import { clauseNumbers, type ListPlace } from "./clause-numbers.ts";
import { officeAdapter } from "./office-file.ts";
import { visitXml, type XmlVisitor } from "./visit-xml.ts";

/** Chinese editions of Word name their heading styles by the level alone. */
const headingStyle = /^(?:heading ?)?([1-5])$/i;

/** Tracked changes that nobody has accepted or rejected yet. */
const openChanges = new Map([
  ["ins", "inserted"],
  ["moveTo", "inserted"],
  ["del", "deleted"],
  ["moveFrom", "deleted"],
]);

/** Word allows no more. */
const MAX_COLUMNS = 63;

/** A text box is stored a second time for older programs, and a changed format with the one before. */
const repeats = new Set(["Fallback", "pPrChange"]);

export const normalize = officeAdapter(
  "docx",
  "## Document\n\nNo readable document text found.",
  async (listZipXml) => {
    const [numbering] = await listZipXml(/^word\/numbering\.xml$/);
    const [styles] = await listZipXml(/^word\/styles\.xml$/);
    const numberOf = clauseNumbers(numbering, styles);
    const notes = new Map((await listZipXml(/^word\/(?:footnotes|endnotes|comments)\d*\.xml$/)).flatMap(notesOf));
    const body = (await listZipXml(/^word\/document\d*\.xml$/)).flatMap((xml) => blocksOf(xml, notes, numberOf));
    const headers = marginsOf("Page header", await listZipXml(/^word\/header\d*\.xml$/));
    const footers = marginsOf("Page footer", await listZipXml(/^word\/footer\d*\.xml$/));
    return [...headers, ...body, ...footers];
  },
);

/** Each text once, since every section and its first page have their own. A page number alone says nothing. */
function marginsOf(name: string, parts: readonly string[]): string[] {
  const texts = parts.map((xml) => blocksOf(xml).join(" ")).filter((text) => /\p{L}{2}/u.test(text));
  return [...new Set(texts)].map((text) => `${name}: ${text}`);
}

/** The text of each footnote, endnote and comment, by its element's name and id. */
function notesOf(xml: string): [string, string][] {
  const notes: [string, string][] = [];
  const blocks: string[] = [];
  const reader = blockReader((block) => blocks.push(block));
  let key: string | undefined;
  let author = "";
  visitXml(xml, {
    open(name, attributes) {
      if (/^(?:footnote|endnote|comment)$/.test(name)) {
        key = `${name} ${attributes["w:id"]}`;
        author = name === "comment" ? `Comment by ${attributes["w:author"] || "somebody"}: ` : "";
      }
      reader.open(name, attributes);
    },
    close(name, text) {
      reader.close(name, text);
      if (key?.startsWith(`${name} `)) notes.push([key, author + blocks.splice(0).join(" ")]);
    },
  });
  return notes;
}

/** The paragraphs and tables. A note follows the block that refers to it, so that a search finds the two together. */
export function blocksOf(
  xml: string,
  notes: ReadonlyMap<string, string> = new Map(),
  numberOf?: (place: ListPlace) => string,
): string[] {
  const blocks: string[] = [];
  const waiting: string[] = [];
  let count = 0;
  const markOf = (key: string) => {
    const note = notes.get(key);
    if (!note) return "";
    waiting.push(`[^${++count}]: ${note}`);
    return `[^${count}]`;
  };
  visitXml(
    xml,
    blockReader((block) => blocks.push(block, ...waiting.splice(0)), markOf, numberOf),
  );
  return blocks;
}

function blockReader(
  onBlock: (block: string) => void,
  markOf = (_note: string) => "",
  numberOf = (_place: ListPlace) => "",
): Required<XmlVisitor> {
  /** The cells so far of each open row; tables can be nested. */
  const rows: string[][] = [];
  /** The columns of each open cell. */
  const spans: number[] = [];
  const table: string[] = [];
  let heading = "";
  let place: ListPlace = {};
  let paragraph = "";
  const changes: { from: number; who: string }[] = [];
  let repeating = 0;

  const addToCell = (text: string) => {
    const cells = rows.at(-1)!;
    cells.push(`${cells.pop() ?? ""} ${text}`.trim());
  };
  return {
    open(name, attributes) {
      if (repeats.has(name)) repeating++;
      if (repeating > 0) return;
      const value = attributes["w:val"];
      if (name === "tr") rows.push([]);
      if (name === "tc") {
        rows.at(-1)?.push("");
        spans.push(1);
      }
      if (name === "gridSpan") spans.splice(-1, 1, Math.min(Number(value), MAX_COLUMNS));
      if (name === "tab" || name === "br" || name === "cr") paragraph += " ";
      if (name === "noBreakHyphen") paragraph += "-";
      if (name === "footnoteReference") paragraph += markOf(`footnote ${attributes["w:id"]}`);
      if (name === "endnoteReference") paragraph += markOf(`endnote ${attributes["w:id"]}`);
      if (name === "commentReference") paragraph += markOf(`comment ${attributes["w:id"]}`);
      if (name === "numId") place.list = value;
      if (name === "ilvl") place.level = value;
      if (name === "pStyle") {
        place.style = value;
        const level = headingStyle.exec(value ?? "")?.[1];
        // One level down, since the file's name is the title.
        if (level) heading = `#${"#".repeat(Number(level))} `;
      }
      if (openChanges.has(name)) changes.push({ from: paragraph.length, who: attributes["w:author"] || "somebody" });
    },
    close(name, text) {
      if (repeats.has(name)) repeating--;
      if (repeating > 0) return;
      if (name === "t" || name === "delText") paragraph += text;
      const change = openChanges.get(name);
      if (change) {
        const { from, who } = changes.pop()!;
        const changed = paragraph.slice(from);
        if (changed.trim()) paragraph = `${paragraph.slice(0, from)}[${change} by ${who}: ${changed}]`;
      }
      // What follows a merged cell stays under its own heading.
      if (name === "tc") for (let column = spans.pop() ?? 1; column > 1; column--) rows.at(-1)?.push("");
      if (name === "tr") {
        const row = `| ${rows.pop()?.join(" | ")} |`;
        if (rows.length > 0) addToCell(row);
        else table.push(row);
      }
      if (name === "tbl" && table.length > 0 && rows.length === 0) onBlock(table.splice(0).join("\n"));
      if (name !== "p") return;
      // One without words counts too: a column of a table often holds nothing but its numbers.
      const numbered = oneLine(`${numberOf(place)} ${paragraph}`);
      if (rows.length > 0) addToCell(numbered);
      else if (paragraph.trim()) onBlock(heading + numbered);
      paragraph = "";
      heading = "";
      place = {};
    },
  };
}
