import { oneLine } from "../../../../shared/text/one-line.ts";
import { officeAdapter } from "./office-file.ts";
import { visitXml, type XmlVisitor } from "./visit-xml.ts";

/** Chinese editions of Word name their heading styles by the level alone. */
const headingStyle = /^(?:heading ?)?([1-5])$/i;

export const normalize = officeAdapter(
  "docx",
  "## Document\n\nNo readable document text found.",
  async (listZipXml) => {
    const notes = new Map((await listZipXml(/^word\/(?:foot|end)notes\d*\.xml$/)).flatMap(notesOf));
    return (await listZipXml(/^word\/document\d*\.xml$/)).flatMap((xml) => blocksOf(xml, notes));
  },
);

/** The text of each footnote and endnote, by its element's name and id. */
function notesOf(xml: string): [string, string][] {
  const notes: [string, string][] = [];
  const blocks: string[] = [];
  const reader = blockReader((block) => blocks.push(block));
  let id: string | undefined;
  visitXml(xml, {
    open(name, attributes) {
      if (name === "footnote" || name === "endnote") id = attributes["w:id"];
      reader.open(name, attributes);
    },
    close(name, text) {
      reader.close(name, text);
      if (name === "footnote" || name === "endnote") notes.push([`${name} ${id}`, blocks.splice(0).join(" ")]);
    },
  });
  return notes;
}

/** A note follows the block that refers to it, so that a search finds the two together. */
function blocksOf(xml: string, notes: ReadonlyMap<string, string>): string[] {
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
    blockReader((block) => blocks.push(block, ...waiting.splice(0)), markOf),
  );
  return blocks;
}

/** Gives paragraphs, and one block for each table row. */
function blockReader(onBlock: (block: string) => void, markOf = (_note: string) => ""): Required<XmlVisitor> {
  /** The cells so far of each open row; tables can be nested. */
  const rows: string[][] = [];
  let marker = "";
  let paragraph = "";
  /** A text box is stored a second time for older programs. */
  let isFallback = false;

  const add = (text: string, mark = "") => {
    const cells = rows.at(-1);
    if (cells) cells.push(`${cells.pop() ?? ""} ${text}`.trim());
    else if (text) onBlock(mark + text);
  };
  return {
    open(name, attributes) {
      if (name === "Fallback") isFallback = true;
      if (isFallback) return;
      if (name === "tr") rows.push([]);
      if (name === "tc") rows.at(-1)?.push("");
      if (name === "tab" || name === "br" || name === "cr") paragraph += " ";
      if (name === "noBreakHyphen") paragraph += "-";
      if (name === "footnoteReference") paragraph += markOf(`footnote ${attributes["w:id"]}`);
      if (name === "endnoteReference") paragraph += markOf(`endnote ${attributes["w:id"]}`);
      if (name === "numPr") marker ||= "- ";
      const level = name === "pStyle" && headingStyle.exec(attributes["w:val"] ?? "")?.[1];
      // One level down, since the file's name is the title.
      if (level) marker = `#${"#".repeat(Number(level))} `;
    },
    close(name, text) {
      if (name === "Fallback") isFallback = false;
      if (isFallback) return;
      if (name === "t") paragraph += text;
      if (name === "tr") add(`| ${rows.pop()?.join(" | ")} |`);
      if (name !== "p") return;
      add(oneLine(paragraph), marker);
      paragraph = "";
      marker = "";
    },
  };
}
