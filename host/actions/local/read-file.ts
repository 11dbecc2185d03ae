// Files are read by the host itself: a read starts no process, and needs nothing installed.
import { stat } from "node:fs/promises";
import { extname } from "node:path";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { decodeText } from "../../core/decode-text.ts";
import { realPathOf } from "../../core/path-identity.ts";
import type { ProgramOutcome } from "../../core/programs/run-program.ts";
import { openRealFile } from "../../core/storage/real-file.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export const isPackedDocument = (path: string): boolean => /\.(pdf|docx|xls[xm]|pptx)$/i.test(path);
export const MAX_READ_BYTES = 8 * 1024 * 1024;
const partialWarning = `Only the first ${MAX_READ_BYTES}`;

const kindByEnding = new Map([
  [".md", "markdown"],
  [".csv", "csv"],
  [".tsv", "tsv"],
]);

/** Returns a line of evidence, then the content: that of a text file exactly as it is. */
export async function readFile(host: CorvantaBackendHost, given: string): Promise<ProgramOutcome> {
  // Nothing is awaited since the path was checked, so this is the file that may be read.
  const path = realPathOf(given) ?? given;
  const ended = { timedOut: false, startError: null };
  try {
    const stdout = await (isPackedDocument(path) ? describeDocument(host, path) : describeFile(path));
    return { ...ended, stdout, stderr: "", exitCode: 0 };
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
    return { ...ended, stdout: "", stderr: isMissing ? `File not found: ${path}` : errorMessage(error), exitCode: 1 };
  }
}

/** Returns true if a read's line of evidence says that the file goes on behind the text. */
export const isPartialRead = (evidence: string): boolean => evidence.includes(partialWarning);

async function describeDocument(host: CorvantaBackendHost, path: string): Promise<string> {
  await stat(path);
  const text = await host.readDocument(path, executionAbortContext.getStore());
  return withEvidence(extname(path).slice(1).toLowerCase(), text, text.match(/(?:^\| .*\n?)+/gm)?.length ?? 0);
}

async function describeFile(path: string): Promise<string> {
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
  ].filter((warning) => warning !== false);
  return withEvidence(kind, text, kind === "csv" || kind === "tsv" ? 1 : 0, warnings);
}

function withEvidence(kind: string, text: string, tableCount: number, warnings: string[] = []): string {
  const blockCount = text.split(/\n\s*\n/).filter((block) => block.trim()).length;
  return `DocumentEvidence: ${JSON.stringify({ kind, blockCount, tableCount, warnings })}\n\n${text}`;
}

async function readStart(path: string, length: number): Promise<Uint8Array> {
  await using file = await openRealFile(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
  return buffer.subarray(0, bytesRead);
}
