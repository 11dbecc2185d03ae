import { oneLine } from "../../../../shared/text/one-line.ts";
import { officeAdapter } from "./office-file.ts";
import { visitXml } from "./visit-xml.ts";

export const normalize = officeAdapter("pptx", "## Slides\n\nNo readable slide text found.", async (listZipXml) => {
  const slides = await listZipXml(/^ppt\/slides\/slide\d*\.xml$/);
  return slides.flatMap((xml, index) => {
    const bullets = extractXmlText(xml).map((line) => `- ${line}`);
    return bullets.length > 0 ? [`## Slide ${index + 1}\n\n${bullets.join("\n")}`] : [];
  });
});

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
