/*
 * Turns what is known about a source's quality into sentences for the reader. A notice carries a
 * code and values: the code picks a text from the table, and the values fill the names in braces.
 * Sources without notices bring warnings that are already worded, and those pass through
 * unchanged. Callers therefore get a plain list of strings and needn't know which of the two a
 * source had.
 */
import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The keys are the codes of `SourceNotice`. A name in braces has to be the same in both languages
 * and match a key of the notice's values: `rows_limited` with a count of 500 gives "Only the first
 * 500 rows were taken." The size of 256 MB and the lists of formats are written into the texts, so
 * a change to those limits needs an edit in both languages. A notice doesn't always mean that the
 * source was refused, since `invalid_json`, for one, says that the content was kept.
 */
const t = defineTexts<SourceNotice["code"]>({
  not_a_file: { "zh-CN": "这不是一个可以读取的文件。", "en-US": "This is not a file that can be read." },
  unreadable: {
    "zh-CN": "无法读取这个文件，请确认它还在原处且可以打开（{reason}）。",
    "en-US": "The file can't be read. Check that it is still there and opens ({reason}).",
  },
  too_large: {
    "zh-CN": "文件内容超过 256 MB，请拆分后再导入。",
    "en-US": "The content is larger than 256 MB. Split it and import the parts.",
  },
  out_of_memory: {
    "zh-CN": "文件过大，整理时内存不足，请拆分后再导入。",
    "en-US": "The file needs too much memory. Split it and import the parts.",
  },
  timed_out: {
    "zh-CN": "整理超时，文件可能过大或已损坏。",
    "en-US": "Preparing it took too long. The file may be too large, or damaged.",
  },
  unsupported: {
    "zh-CN": "{extension} 暂时不能整理，请先转成 .txt/.md/.csv/.docx/.pptx/.xlsx 或文本层 PDF。",
    "en-US":
      "This format ({extension}) can't be read yet. Convert it to .txt, .md, .csv, .docx, .pptx, .xlsx or a PDF with text.",
  },
  old_word: {
    "zh-CN": "旧版 Word .doc 暂不支持，请另存为 .docx 后再导入。",
    "en-US": "Old Word files (.doc) can't be read. Save it as .docx and import that.",
  },
  old_powerpoint: {
    "zh-CN": "旧版 PowerPoint .ppt 暂不支持，请另存为 .pptx 后再导入。",
    "en-US": "Old PowerPoint files (.ppt) can't be read. Save it as .pptx and import that.",
  },
  old_excel: {
    "zh-CN": "旧版 Excel .xls 暂不支持，请另存为 .xlsx 或 .csv 后再导入。",
    "en-US": "Old Excel files (.xls) can't be read. Save it as .xlsx or .csv and import that.",
  },
  picture: {
    "zh-CN": "图片或扫描件暂时不能直接读取，请先 OCR 成可复制文字。",
    "en-US": "Pictures and scans can't be read yet. Run OCR on it first.",
  },
  not_text: {
    "zh-CN": "文件内容不是文字，无法按这个扩展名读取。",
    "en-US": "The file holds no text, although its extension says so.",
  },
  no_text: { "zh-CN": "这个文件里没有找到可读的文字。", "en-US": "No readable text was found in this file." },
  unclear_encoding: {
    "zh-CN": "无法确定文字编码，内容可能有乱码。请另存为 UTF-8 后再导入。",
    "en-US": "Its encoding is unclear, so the text may be garbled. Save it as UTF-8 and import it again.",
  },
  invalid_json: {
    "zh-CN": "JSON 无法解析，已按原文保留。",
    "en-US": "The JSON is not valid, so it was kept as plain text.",
  },
  archive_listed: {
    "zh-CN": "只列出了压缩包里的文件名，没有读取内容。",
    "en-US": "Only the names in the archive were listed; its files were not read.",
  },
  preview_limited: {
    "zh-CN": "预览只含前 {count} 行，各行内容仍可检索。",
    "en-US": "The preview has the first {count} rows. The others can be searched too.",
  },
  rows_limited: { "zh-CN": "只收录了前 {count} 行。", "en-US": "Only the first {count} rows were taken." },
  office_extracted: {
    "zh-CN": "{kind} 文字已在本机提取，图片、图表、批注和复杂版式可能有遗漏。",
    "en-US":
      "The {kind} text was extracted on this computer. Images, charts, comments and complex layouts may be missing.",
  },
  office_empty: {
    "zh-CN": "这个 {kind} 文件里没有找到可读的文字。",
    "en-US": "No readable text was found in this {kind} file.",
  },
  office_locked: {
    "zh-CN": "文件已加密或是旧版 Office 格式，请去掉密码并另存后再导入。",
    "en-US": "The file is encrypted or in an old Office format. Save it again without a password.",
  },
  office_damaged: {
    "zh-CN": "文件已损坏或不是 Office 文件，请用 Office 打开并另存后再导入。",
    "en-US": "The file is damaged or is not an Office file. Open it in Office, save it again and import that.",
  },
  pdf_extracted: {
    "zh-CN": "PDF 文本提取已完成，复杂版式、图片、表格或页眉页脚可能需要人工检查。",
    "en-US": "The PDF's text was extracted. Complex layouts, images, tables, headers and footers may need a look.",
  },
  embedded_resources: {
    "zh-CN": "文档中嵌入的表格没有读取，请到飞书中查看。",
    "en-US": "The sheets embedded in this document were not read. Open them in Feishu.",
  },
  pdf_scanned: {
    "zh-CN": "扫描版 PDF 暂时不能读取。请先用 OCR 转成可复制文字的 PDF，或另存为 .txt/.md 后再导入。",
    "en-US": "A scanned PDF can't be read yet. Run OCR on it, or save its text as .txt or .md, and import that.",
  },
  pdf_garbled: {
    "zh-CN": "第 {pages} 页的文字无法正确读取，可能是乱码。请重新导出 PDF，或先用 OCR 识别。",
    "en-US":
      "The text of some pages can't be read and may be garbled ({pages}). Export the PDF again, or run OCR on it.",
  },
  pdf_locked: {
    "zh-CN": "PDF 已加密，请去掉密码后再导入。",
    "en-US": "The PDF is encrypted. Remove its password and import it again.",
  },
  pdf_damaged: {
    "zh-CN": "PDF 已损坏或不是 PDF 文件，请重新导出后再导入。",
    "en-US": "The file is damaged or is not a PDF. Export it again.",
  },
});

/**
 * Notices win as soon as the list exists, even when it is empty: `notices: []` gives no sentences,
 * whatever `warnings` holds. Only a missing list falls back to `warnings`, which stay in the
 * language they were written in. With one `rows_limited` notice and one warning the result is a
 * single sentence, the one from the table.
 */
export function sourceWarnings({ notices, warnings }: SourceQuality): string[] {
  return notices?.map(({ code, values }) => t(code, values)) ?? warnings;
}
