// Plain text and code are read by the host itself, so that most reads need no Python and start no process.
import { stat } from "node:fs/promises";
import { extname } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { decodeText } from "../../core/decode-text.ts";
import { realPathOf } from "../../core/path-identity.ts";
import type { ProgramOutcome } from "../../core/programs/run-program.ts";
import { openRealFile } from "../../core/storage/real-file.ts";
import { isReadFileCommandSuggestion } from "./command-kinds.ts";

const PACKED_DOCUMENT = /\.(pdf|docx|xls[xm]|pptx)$/i;
export const MAX_READ_BYTES = 8 * 1024 * 1024;
const partialWarning = `Only the first ${MAX_READ_BYTES}`;

const kindByEnding = new Map([
  [".md", "markdown"],
  [".csv", "csv"],
  [".tsv", "tsv"],
]);

/** The file of a read that the host does itself; null for any other command. */
export function textFileToRead(suggestion: CommandSuggestion): string | null {
  const [, path = ""] = suggestion.args;
  return isReadFileCommandSuggestion(suggestion) && !PACKED_DOCUMENT.test(path) ? path : null;
}

/** Returns the same output as the Python reader: a line of evidence, then the content exactly as it is. */
export async function readTextFile(path: string): Promise<ProgramOutcome> {
  const ended = { timedOut: false, startError: null };
  try {
    return { ...ended, stdout: await describeFile(path), stderr: "", exitCode: 0 };
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
    return { ...ended, stdout: "", stderr: isMissing ? `File not found: ${path}` : errorMessage(error), exitCode: 1 };
  }
}

/** Returns true if a read's line of evidence says that the file goes on behind the text. */
export const isPartialRead = (evidence: string): boolean => evidence.includes(partialWarning);

async function describeFile(given: string): Promise<string> {
  // Nothing is awaited since the path was checked, so this is the file that may be read.
  const path = realPathOf(given) ?? given;
  // Opening a pipe or a device could wait for ever.
  const found = await stat(path);
  if (!found.isFile()) throw new Error(`unsupported_type: ${path} is not a regular file.`);
  const decoded = decodeText(await readStart(path, Math.min(found.size, MAX_READ_BYTES)), {
    isCut: found.size > MAX_READ_BYTES,
  });
  if (!decoded) throw new Error(`unsupported_type: ${path} is a binary file.`);

  const { text, encoding } = decoded;
  const kind = kindByEnding.get(extname(path).toLowerCase()) ?? "text";
  const warnings = [
    text === "" && "The file is empty.",
    encoding !== "utf-8" && `The file is not UTF-8; it was read as ${encoding}.`,
    found.size > MAX_READ_BYTES && `${partialWarning} of ${found.size} bytes were read.`,
  ].filter(Boolean);
  const blockCount = text.split(/\n\s*\n/).filter((block) => block.trim()).length;
  const tableCount = kind === "csv" || kind === "tsv" ? 1 : 0;
  return `DocumentEvidence: ${JSON.stringify({ kind, blockCount, tableCount, warnings })}\n\n${text}`;
}

async function readStart(path: string, length: number): Promise<Uint8Array> {
  await using file = await openRealFile(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
  return buffer.subarray(0, bytesRead);
}
