/*
 * Turns notices, which are codes with values, into sentences and into the quality verdict of a
 * source. Adapters return `ready` or `needsReview`, or throw a `SourceFailure`; `failedBy` makes a
 * verdict of whatever was thrown. The notices are kept beside their sentences, so callers can go
 * by the code.
 */
import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";

/** As they are stored in the manifest and in a promoted article. */
const warnings: Record<SourceNotice["code"], string> = {
  not_a_file: "Source is not a file",
  unreadable: "{reason}",
  too_large: "文件内容超过 256 MB，请拆分后再导入。",
  out_of_memory: "文件过大，整理时内存不足，请拆分后再导入。",
  timed_out: "整理超时，文件可能过大或已损坏。",
  unsupported: "{extension} 暂时不能整理，请先转成 .txt/.md/.csv/.docx/.pptx/.xlsx 或文本层 PDF。",
  old_word: "旧版 Word .doc 暂不支持，请另存为 .docx 后再导入。",
  old_powerpoint: "旧版 PowerPoint .ppt 暂不支持，请另存为 .pptx 后再导入。",
  old_excel: "旧版 Excel .xls 暂不支持，请另存为 .xlsx 或 .csv 后再导入。",
  picture: "图片或扫描件暂时不能直接读取，请先 OCR 成可复制文字。",
  not_text: "文件内容不是文字，无法按这个扩展名读取。",
  no_text: "No readable text was found in this file.",
  unclear_encoding: "无法确定文字编码，内容可能有乱码。请另存为 UTF-8 后再导入。",
  invalid_json: "json could not be parsed and was preserved as raw text",
  archive_listed: "zip extraction is not enabled in P0",
  preview_limited: "Preview limited to first {count} rows; full rows are preserved as indexed row records",
  rows_limited: "Row records limited to first {count} rows",
  office_extracted: "{kind} text extraction is local and may omit images, charts, comments, or complex layout.",
  office_empty: "No readable text was found in this {kind} file.",
  office_locked: "文件已加密或是旧版 Office 格式，请去掉密码并另存后再导入。",
  office_damaged: "文件已损坏或不是 Office 文件，请用 Office 打开并另存后再导入。",
  pdf_extracted: "PDF 文本提取已完成，复杂版式、图片、表格或页眉页脚可能需要人工检查。",
  pdf_scanned: "扫描版 PDF 暂时不能读取。请先用 OCR 转成可复制文字的 PDF，或另存为 .txt/.md 后再导入。",
  pdf_garbled: "第 {pages} 页的文字无法正确读取，可能是乱码。请重新导出 PDF，或先用 OCR 识别。",
  pdf_locked: "PDF 已加密，请去掉密码后再导入。",
  pdf_damaged: "PDF 已损坏或不是 PDF 文件，请重新导出后再导入。",
  embedded_resources: "Embedded remote resources require review.",
};

/**
 * With `count` 200, "first {count} rows" becomes "first 200 rows". The notice has to bring a value
 * for each placeholder of its sentence, since a missing one is printed as "undefined".
 */
function warningOf({ code, values = {} }: SourceNotice): string {
  // The replacement is a function, so a `$` in a value, as in an error message, is inserted
  // literally.
  return warnings[code].replace(/\{(\w+)\}/g, (_, name: string) => `${values[name]}`);
}

function qualityOf(status: SourceQuality["status"], notices: SourceNotice[]): SourceQuality {
  return { status, warnings: notices.map(warningOf), notices };
}

/**
 * A source can be ready and still carry notices, for example that its preview was limited.
 */
export const ready = (...notices: SourceNotice[]): SourceQuality => qualityOf("ready", notices);
export const needsReview = (...notices: SourceNotice[]): SourceQuality => qualityOf("needs-review", notices);

/** A failure that has a sentence for the user. */
export class SourceFailure extends Error {
  readonly notice: SourceNotice;

  constructor(notice: SourceNotice) {
    // The filled-in sentence becomes the error's message, while the notice keeps the code.
    super(warningOf(notice));
    this.notice = notice;
  }
}

/**
 * An error of another kind keeps its own message: the sentence for "unreadable" consists of the
 * reason alone.
 */
export function noticeOfFailure(error: unknown): SourceNotice {
  return error instanceof SourceFailure
    ? error.notice
    : { code: "unreadable", values: { reason: errorMessage(error) } };
}

export const failedBy = (error: unknown): SourceQuality => qualityOf("failed", [noticeOfFailure(error)]);
