/*
 * Makes a section of each slide that has text: its blocks as list items, then the speaker's notes.
 */
import { blocksOf } from "./document.ts";
import { exactly, type ListZipXml, officeAdapter, partsInOrder, relatedParts } from "./office-file.ts";

export const normalize = officeAdapter("pptx", "## Slides\n\nNo readable slide text found.", async (listZipXml) => {
  const slides = await partsInOrder(listZipXml, "ppt/presentation.xml", "sldId");
  const sections = slides.map(async ({ path, xml }, index) => {
    // A table row behind a list marker would no longer be part of a table.
    const blocks = blocksOf(xml).map((block) => (block.startsWith("| ") ? block : `- ${block}`));
    const texts = [blocks.join("\n"), await notesOf(listZipXml, path)].filter(Boolean);
    // The number is the slide's place in the deck, so an empty second slide leaves headings 1 and
    // 3; its empty array vanishes when the sections are flattened.
    return texts.length > 0 ? [`## Slide ${index + 1}`, ...texts].join("\n\n") : [];
  });
  return (await Promise.all(sections)).flat();
});

/** What the speaker has written under the slide. */
async function notesOf(listZipXml: ListZipXml, slide: string): Promise<string> {
  const notes = (await relatedParts(listZipXml, slide)).find(({ path }) => path.includes("/notesSlides/"));
  const [xml = ""] = notes ? await listZipXml(exactly(notes.path)) : [];
  // The page's number stands there too.
  const texts = xml ? blocksOf(xml).filter((text) => /\p{L}/u.test(text)) : [];
  return texts.length > 0 ? `Notes: ${texts.join("\n")}` : "";
}
