import { oneLine } from "../../../../shared/text/one-line.ts";
import type { Normalize } from "../conversion/adapter.ts";
import { listZipXml, sourceOutput, visitXml } from "./office-parts.ts";

export const normalize: Normalize = async ({ filePath }) => {
  const slides = await listZipXml(filePath, /^ppt\/slides\/slide\d+\.xml$/);
  const sections = slides.flatMap((xml, index) => {
    const bullets = extractXmlText(xml).map((line) => `- ${line}`);
    return bullets.length > 0 ? [`## Slide ${index + 1}\n\n${bullets.join("\n")}`] : [];
  });
  return sourceOutput("pptx", sections, "## Slides\n\nNo readable slide text found.");
};

/** One line for each paragraph: programs start a new run at every change of font or script, also inside a word. */
function extractXmlText(xml: string): string[] {
  const lines: string[] = [];
  let line = "";
  visitXml(xml, {
    close(name, text) {
      if (name === "t") line += text;
      if (name !== "p" && name !== "br") return;
      lines.push(line);
      line = "";
    },
  });
  return [...lines, line].map(oneLine).filter(Boolean);
}
