// What every adapter takes and gives, and how it reads its file.
import { readFile, stat } from "node:fs/promises";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { decodeText } from "../../../core/decode-text.ts";

export interface SourceAdapterInput {
  filePath: string;
  originalName: string;
  extension: string;
}

export interface SourceAdapterOutput {
  markdownBody: string;
  quality: SourceQuality;
}

/** Rejects when the file can't be opened in its format. One that opens and gives nothing usable needs review. */
export type Normalize = (input: SourceAdapterInput) => Promise<SourceAdapterOutput>;

const MAX_BYTES = 256 * 1024 * 1024;

export const ready = (...warnings: string[]): SourceQuality => ({ status: "ready", warnings });
export const needsReview = (...warnings: string[]): SourceQuality => ({ status: "needs-review", warnings });

/** For a file, or a part of one, that has to be held in memory. */
export function requireReadableSize(bytes: number): void {
  if (bytes > MAX_BYTES) throw new Error("文件内容超过 256 MB，请拆分后再导入。");
}

export async function readWhole(filePath: string): Promise<Buffer> {
  requireReadableSize((await stat(filePath)).size);
  return readFile(filePath);
}

/** An adapter for a format of plain text, in whatever encoding the file was saved. */
export function textAdapter(convert: (text: string, input: SourceAdapterInput) => SourceAdapterOutput): Normalize {
  return async (input) => {
    const decoded = decodeText(await readWhole(input.filePath));
    if (!decoded) throw new Error("文件内容不是文字，无法按这个扩展名读取。");
    const output = convert(decoded.text, input);
    if (decoded.encoding !== "windows-1252") return output;
    return {
      ...output,
      quality: needsReview("无法确定文字编码，内容可能有乱码。请另存为 UTF-8 后再导入。", ...output.quality.warnings),
    };
  };
}
