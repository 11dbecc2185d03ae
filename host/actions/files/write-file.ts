import { renameSync } from "node:fs";
import { access, chmod, constants, readFile, stat } from "node:fs/promises";
import { dirname } from "node:path";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { FileEditPlan, FileWritePlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import {
  assertEditedFileIsUnchanged,
  type FilesystemAccessChecks,
} from "../../agent/side-effects/run-filesystem-plans.ts";
import { decodeText } from "../../core/decode-text.ts";
import { encodeLike } from "../../core/encode-text.ts";
import { canonicalPath } from "../../core/path-identity.ts";
import { writeFileBeside } from "../../core/storage/atomic-file.ts";
import { readCheckedFile } from "../../core/storage/real-file.ts";
import { untilFree } from "../../core/storage/until-free.ts";
import { changedLines, uncounted } from "./changed-lines.ts";
import { shownDiff } from "./shown-diff.ts";
import { verifiedArtifact } from "./verified-artifact.ts";

/** `replaced` is what the file holds so far. */
export function bytesForWrite(plan: FileWritePlan, replaced: Uint8Array | null = null): Buffer {
  const { content, encoding } = plan;
  if (encoding === "utf8") return encodeLike(replaced ? content : textOfNewFile(plan), replaced);
  // The decoder skips what it doesn't know, so only the way back shows that nothing was lost.
  const compact = content.replace(/\s/g, "");
  const bytes = Buffer.from(compact, "base64");
  const unpadded = (text: string) => text.replace(/=+$/, "");
  if (unpadded(bytes.toString("base64")) !== unpadded(compact)) {
    throw new Error("Invalid base64 content for write_file action.");
  }
  return bytes;
}

/** Excel takes a table without a byte order mark for the local encoding. */
function textOfNewFile({ destinationPath, content }: FileWritePlan): string {
  const needsMark = /\.csv$/i.test(destinationPath) && /\P{ASCII}/u.test(content);
  return needsMark ? `\ufeff${content}` : content;
}

export async function writePlannedFile(
  plan: FileWritePlan,
  { beforeReplace, afterReplace }: FilesystemAccessChecks = {},
): Promise<ExecutionArtifact> {
  // Nothing is awaited since the destination was checked, so this is the place that may be written.
  const path = canonicalPath(plan.destinationPath);
  const replaced = plan.encoding === "utf8" ? await fileAt(path) : null;
  const bytes = bytesForWrite(plan, replaced);
  if (!plan.createParentDirectories) await access(dirname(path));
  const before = plan.encoding === "utf8" ? textToCompare(replaced) : null;
  const kind = await putBytes(plan.destinationPath, path, bytes, () => {
    assertEditedFileIsUnchanged(plan);
    beforeReplace?.(plan);
  });
  afterReplace?.(plan, bytes);
  const lines =
    before === null
      ? uncounted
      : { ...changedLines(before, plan.content), ...shownDiff(plan.destinationPath, before, plan.content) };
  return verifiedArtifact(plan.destinationPath, kind, lines);
}

const mostComparedBytes = 4 * 1024 * 1024;

/** Null for a file that is new or can't be read. */
async function fileAt(path: string): Promise<Buffer | null> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? readCheckedFile(path).catch(() => null) : null;
}

/** Empty for a file that is new; null for one that is too large or no text. */
function textToCompare(replaced: Buffer | null): string | null {
  if (!replaced) return "";
  return replaced.length <= mostComparedBytes ? (decodeText(replaced)?.text ?? null) : null;
}

/** Works on bytes, so that the rest of the file stays as it is whatever its encoding. */
export async function editPlannedFile({ destinationPath, oldText, newText }: FileEditPlan): Promise<ExecutionArtifact> {
  const path = canonicalPath(destinationPath);
  const before = await readCheckedFile(path);
  const start = oldText ? before.indexOf(oldText) : -1;
  if (start === -1) throw new Error(`The text to replace was not found in ${destinationPath}.`);
  if (before.includes(oldText, start + 1)) {
    throw new Error(`The text to replace occurs more than once in ${destinationPath}.`);
  }
  const rest = before.subarray(start + Buffer.byteLength(oldText));
  const after = Buffer.concat([before.subarray(0, start), Buffer.from(newText), rest]);
  await putBytes(destinationPath, path, after);
  const diff = before.length <= mostComparedBytes && shownDiff(destinationPath, before.toString(), after.toString());
  return verifiedArtifact(destinationPath, "updated", { ...changedLines(oldText, newText), ...diff });
}

/**
 * Replaces a file in one step. A link stays a link, a script stays executable, and a read-only file stays as it is.
 * Nothing is awaited between `check` and the replacement, so no other thread's write can come between them.
 */
async function putBytes(
  destination: string,
  path: string,
  bytes: Buffer,
  check?: () => void,
): Promise<"created" | "updated"> {
  const existing = await stat(path).catch(() => null);
  if (existing && !existing.isFile()) throw new Error(`Destination is not a file: ${destination}`);
  if (existing) await access(path, constants.W_OK);

  const mode = existing ? existing.mode & 0o777 : undefined;
  // The name may lead elsewhere by now, and then nobody has allowed this place.
  const checkFolder = () => {
    if (canonicalPath(destination) !== path) throw new Error(`${destination} was replaced while it was written.`);
  };
  const putInPlace = async (temporary: string) => {
    if (mode !== undefined) await chmod(temporary, mode);
    await untilFree(() => {
      check?.();
      checkFolder();
      renameSync(temporary, path);
    });
  };
  await writeFileBeside(path, bytes, putInPlace, { mode, checkFolder });
  if (!bytes.equals(await readFile(path))) throw new Error(`File verification failed for ${destination}.`);
  return existing ? "updated" : "created";
}
