/*
 * Writes one revision's page to a path made of the root, "artifacts", the document id and the
 * revision id, and returns that path. Calling it again for the same revision replaces the same
 * file.
 */
import { join } from "node:path";
import type { ImageToUiRevision } from "../../../../shared/image-to-ui/documents.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { ImageToUiError } from "../failure.ts";
import { checkImageToUiPath } from "./path-guard.ts";

/** Messages and artifact cards link to this file, so its path must stay what it is. */
export function materializePage(
  root: string,
  documentId: string,
  { id, html }: Pick<ImageToUiRevision, "id" | "html">,
): string {
  const path = join(root, "artifacts", documentId, id, "index.html");
  checkImageToUiPath(root, path);
  try {
    // The mode lets only the file's owner read and write it.
    writeFileAtomicSync(path, html, { mode: 0o600 });
  } catch (cause) {
    const reason = cause instanceof Error ? cause.message : String(cause);
    throw new ImageToUiError("storage_error", `Could not write HTML artifact: ${reason}`, { cause });
  }
  return path;
}
