import { basename, extname } from "node:path";
import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { SourceFailure } from "./source-quality.ts";

/** What a model is told of a file that gives no text. The first words are those by which a failed read is known. */
const failures: Partial<Record<SourceNotice["code"], string>> = {
  pdf_locked: "The PDF is locked: it needs its password. Ask the user for a copy without one.",
  office_locked: "The file is locked with a password, or of an older Office format.",
  pdf_scanned: "no-readable-text: the PDF is a scan.",
  pdf_garbled: "no-readable-text: the fonts of the PDF don't tell their characters.",
  pdf_damaged: "Parser error: the PDF is damaged.",
  office_damaged: "Parser error: the file is damaged, or of another format than its name says.",
  office_empty: "no-readable-text: the document contains no text.",
};

/** The text of a PDF, Word, Excel or PowerPoint file, with its numbers, notes, comments and tables. */
export async function readDocument(host: CorvantaBackendHost, filePath: string, signal?: AbortSignal): Promise<string> {
  const extension = extname(filePath).toLowerCase().replace(".xlsm", ".xlsx");
  const failWith = ({ code }: SourceNotice): never => {
    throw new Error(failures[code] ?? `Parser error: ${code}`);
  };
  const input = { filePath, originalName: basename(filePath), extension };
  const { markdown, quality } = await host.documentReader.convert(input, signal).catch((error: unknown) => {
    if (error instanceof SourceFailure) return failWith(error.notice);
    throw error;
  });
  const [notice] = quality.notices ?? [];
  if (quality.status !== "ready" && notice) failWith(notice);
  return Buffer.from(markdown).toString();
}
