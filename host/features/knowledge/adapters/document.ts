import { oneLine } from "../../../../shared/text/one-line.ts";
import type { Normalize } from "../conversion/adapter.ts";
import { listZipXml, sourceOutput, visitXml } from "./office-parts.ts";

/** Chinese editions of Word name their heading styles by the level alone. */
const headingStyle = /^(?:heading ?)?([1-5])$/i;

export const normalize: Normalize = async ({ filePath }) => {
  const parts = await listZipXml(filePath, /^word\/document\d*\.xml$/);
  return sourceOutput("docx", parts.flatMap(blocksOf), "## Document\n\nNo readable document text found.");
};

/** Paragraphs, and one block for each table row. */
function blocksOf(xml: string): string[] {
  const blocks: string[] = [];
  /** The cells so far of each open row; tables can be nested. */
  const rows: string[][] = [];
  let marker = "";
  let paragraph = "";
  /** A text box is stored a second time for older programs. */
  let isFallback = false;

  const add = (text: string, mark = "") => {
    const cells = rows.at(-1);
    if (cells) cells.push(`${cells.pop() ?? ""} ${text}`.trim());
    else if (text) blocks.push(mark + text);
  };
  visitXml(xml, {
    open(name, attributes) {
      if (name === "Fallback") isFallback = true;
      if (isFallback) return;
      if (name === "tr") rows.push([]);
      if (name === "tc") rows.at(-1)?.push("");
      if (name === "tab" || name === "br") paragraph += " ";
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
  });
  return blocks;
}
