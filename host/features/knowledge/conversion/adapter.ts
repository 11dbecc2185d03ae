// What every adapter takes and gives, and how it reads its file.
import { readFile, stat } from "node:fs/promises";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { decodeText } from "../../../core/decode-text.ts";
import { needsReview, SourceFailure } from "./source-quality.ts";

export interface SourceAdapterInput {
  filePath: string;
  originalName: string;
  extension: string;
}

/** For the search of the knowledge base, or for somebody who reads the file itself. */
export type ConversionPurpose = "search" | "reading";

export interface SourceAdapterOutput {
  markdownBody: string;
  quality: SourceQuality;
}

/** Rejects when the file can't be opened in its format. One that opens and gives nothing usable needs review. */
export type Normalize = (input: SourceAdapterInput) => Promise<SourceAdapterOutput>;

const MAX_BYTES = 256 * 1024 * 1024;

export const isReadableSize = (bytes: number): boolean => bytes <= MAX_BYTES;

/** For a file, or a part of one, that has to be held in memory. */
export function requireReadableSize(bytes: number): void {
  if (!isReadableSize(bytes)) throw new SourceFailure({ code: "too_large" });
}

export async function readWhole(filePath: string): Promise<Buffer> {
  requireReadableSize((await stat(filePath)).size);
  return readFile(filePath);
}

/** An adapter for a format of plain text, in whatever encoding the file was saved. */
export function textAdapter(convert: (text: string, input: SourceAdapterInput) => SourceAdapterOutput): Normalize {
  return async (input) => {
    const decoded = decodeText(await readWhole(input.filePath));
    if (!decoded) throw new SourceFailure({ code: "not_text" });
    const output = convert(decoded.text, input);
    if (decoded.isCertain) return output;
    return { ...output, quality: needsReview({ code: "unclear_encoding" }, ...(output.quality.notices ?? [])) };
  };
}
