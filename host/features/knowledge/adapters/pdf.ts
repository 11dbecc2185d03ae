/*
 * Turns a PDF into Markdown with one section for each page, and judges how well its text came out.
 * Both exports read the pages in the same way. One then joins broken lines and puts a title and an
 * excerpt in front; the other keeps the lines as they were extracted. The verdict is taken from
 * the extracted text, before readableOf is applied to it.
 */
import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { getDocument, VerbosityLevel } from "pdfjs-dist/legacy/build/pdf.mjs";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { textStart } from "../../../core/cut-text.ts";
import { type Normalize, readWhole } from "../conversion/adapter.ts";
import { needsReview, ready, SourceFailure } from "../conversion/source-quality.ts";
import { withTables } from "./pdf-tables.ts";
import { isGarbled, linesOf, readableOf, withoutLookAlikes } from "./pdf-text.ts";

/** Chinese documents often name a standard character map instead of embedding one. */
const characterMaps = `${dirname(fileURLToPath(import.meta.resolve("pdfjs-dist/package.json")))}/cmaps/`;
/** With fewer garbled pages than this share, the rest is worth having, and a warning names them. */
const GARBLED_PAGES = 0.1;
const NAMED_PAGES = 12;

export const normalize: Normalize = async ({ filePath, originalName }) => {
  const { pages, quality } = await readPages(filePath);
  // A search finds a sentence only when it isn't broken; the rows of a table stay apart.
  const flowing = pages.map((text) => text.replace(/(?<! \|)\n(?!\| )/g, " "));
  const readableText = oneLine(flowing.join(" "));
  // Only a document without pages gives an empty string here, since a page without text still gets
  // its heading and a placeholder.
  const body = sectionsOf(flowing) || "## PDF Text\n\nNo readable PDF text found.";
  return {
    markdownBody: readableText ? `${buildPdfOverview(originalName, readableText)}\n\n${body}` : body,
    quality,
  };
};

export const read: Normalize = async ({ filePath }) => {
  const { pages, quality } = await readPages(filePath);
  return { markdownBody: sectionsOf(pages), quality };
};

const sectionsOf = (pages: readonly string[]) =>
  pages.map((text, index) => `## Page ${index + 1}\n\n${text || "_No extractable text on this page._"}`).join("\n\n");

async function readPages(filePath: string): Promise<{ pages: string[]; quality: SourceQuality }> {
  const extracted = withoutLookAlikes(await extractPages(await readWhole(filePath)));
  return { pages: extracted.map(readableOf), quality: qualityOf(extracted) };
}

function qualityOf(pages: readonly string[]): SourceQuality {
  const garbled = pages.flatMap((text, index) => (isGarbled(text) ? [index + 1] : []));
  // Without garbled pages, one page with readable text is enough; if no page has any, the file
  // counts as scanned.
  if (garbled.length === 0)
    return pages.some(readableOf) ? ready({ code: "pdf_extracted" }) : needsReview({ code: "pdf_scanned" });
  const named = garbled.slice(0, NAMED_PAGES).join(", ") + (garbled.length > NAMED_PAGES ? " …" : "");
  // Pages without text don't count towards the share. Of 40 pages with text, 3 garbled ones are
  // fewer than 4, so the file is ready with a warning; with 4 it needs review.
  const verdict = garbled.length < GARBLED_PAGES * pages.filter(Boolean).length ? ready : needsReview;
  return verdict({ code: "pdf_garbled", values: { pages: named } });
}

async function extractPages(bytes: Buffer): Promise<string[]> {
  // pdf.js refuses a Node Buffer, so the bytes are copied into a plain Uint8Array.
  const loading = getDocument({
    data: new Uint8Array(bytes),
    cMapUrl: characterMaps,
    disableFontFace: true,
    useSystemFonts: true,
    isEvalSupported: false,
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    const document = await loading.promise;
    const pages: string[] = [];
    for (let number = 1; number <= document.numPages; number++) {
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      // The items can include marks of the content's structure, which have no "str".
      pages.push(withTables(linesOf(items.filter((item) => "str" in item))).join("\n"));
      page.cleanup();
    }
    return pages;
  } catch (error) {
    // The library names the error for a missing or wrong password; whatever else fails in this
    // block counts as damage.
    throw new SourceFailure({ code: (error as Error).name === "PasswordException" ? "pdf_locked" : "pdf_damaged" });
  } finally {
    // Runs after success and failure alike, or the document's resources would stay in memory.
    await loading.destroy();
  }
}

function buildPdfOverview(originalName: string, readableText: string): string {
  // "2024_budget-plan.pdf" becomes "2024 budget plan". A name like "---.pdf" leaves nothing, so it
  // is used whole.
  const title =
    originalName
      .replace(/\.pdf$/i, "")
      .replace(/[-_]+/g, " ")
      .trim() || originalName;
  const abstract = extractAbstract(readableText);
  const excerpt = abstract
    ? `- Abstract excerpt: ${abstract}`
    : `- Opening excerpt: ${textStart(readableText, 500).trim()}`;
  return `## PDF Overview\n\n- Source title: ${title}\n${excerpt}`;
}

function extractAbstract(readableText: string): string | undefined {
  const afterLabel = /(?:\bAbstract\b|\bABSTRACT\b|摘\s?要)[\s:：.—-]*(.+)/.exec(textStart(readableText, 6_000))?.[1];
  // "Abstract: We test X. Keywords: Y" gives "We test X." If nothing stands between label and
  // marker, the result is empty and the caller takes the opening excerpt.
  const abstract = afterLabel?.split(/\b(?:key ?words|1\.? introduction)\b|关键词/i, 1)[0];
  return abstract && textStart(abstract, 800).trim();
}
