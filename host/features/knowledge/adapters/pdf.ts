import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { getDocument, VerbosityLevel } from "pdfjs-dist/legacy/build/pdf.mjs";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { textStart } from "../../../core/cut-text.ts";
import { type Normalize, needsReview, readWhole, ready } from "../conversion/adapter.ts";

/** Chinese documents often name a standard character map instead of embedding one. */
const characterMaps = `${dirname(fileURLToPath(import.meta.resolve("pdfjs-dist/package.json")))}/cmaps/`;

export const normalize: Normalize = async ({ filePath, originalName }) => {
  const pages = await readPages(await readWhole(filePath));
  const readableText = pages.join(" ").trim();
  const sections = pages.map(
    (text, index) => `## Page ${index + 1}\n\n${text || "_No extractable text on this page._"}`,
  );
  const body = sections.join("\n\n") || "## PDF Text\n\nNo readable PDF text found.";
  if (!readableText) {
    return {
      markdownBody: body,
      quality: needsReview("扫描版 PDF 暂时不能读取。请先用 OCR 转成可复制文字的 PDF，或另存为 .txt/.md 后再导入。"),
    };
  }
  return {
    markdownBody: `${buildPdfOverview(originalName, readableText)}\n\n${body}`,
    quality: ready("PDF 文本提取已完成，复杂版式、图片、表格或页眉页脚可能需要人工检查。"),
  };
};

async function readPages(bytes: Buffer): Promise<string[]> {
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
      pages.push(oneLine(items.map((item) => ("str" in item ? item.str : "")).join(" ")));
      page.cleanup();
    }
    return pages;
  } catch (error) {
    const isEncrypted = (error as Error).name === "PasswordException";
    throw new Error(
      isEncrypted ? "PDF 已加密，请去掉密码后再导入。" : "PDF 已损坏或不是 PDF 文件，请重新导出后再导入。",
      { cause: error },
    );
  } finally {
    await loading.destroy();
  }
}

function buildPdfOverview(originalName: string, readableText: string): string {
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
  const abstract = afterLabel?.split(/\b(?:key ?words|1\.? introduction)\b|关键词/i, 1)[0];
  return abstract && textStart(abstract, 800).trim();
}
