/*
 * Writes a stored revision to a place the user picks, as a single HTML page or as an offline ZIP.
 * Both ways read the revision before the dialog opens, and return null without writing when the
 * user backs out. Since a dialog can stay open for long, the plugin's state and the target are
 * checked after it, not before.
 */
import { lstatSync } from "node:fs";
import type { ImageToUiZipExport } from "../../../../shared/image-to-ui/operations.ts";
import { storableName } from "../../../../shared/paths.ts";
import { textStart } from "../../../core/cut-text.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { ImageToUiError } from "../failure.ts";
import type { ImageToUiWorkspace } from "./workspace.ts";

/** The document's title as a name that every file system takes. */
export function suggestedName(title: string, ending: ".zip" | ".html"): string {
  // A title that leaves no storable character falls back to a fixed name.
  return (storableName(textStart(title, 80)) || "ImageToUI") + ending;
}

export async function exportHtml(workspace: ImageToUiWorkspace, request: unknown): Promise<{ path: string } | null> {
  const { document, revision } = workspace.readRevision(request);
  const path = await workspace.options.pickExport(suggestedName(document.title, ".html"));
  if (path === null) return null;
  workspace.requireEnabled();
  checkTarget(path, /\.html?$/i);
  await writeFileAtomic(path, revision.html);
  return { path };
}

export async function exportZip(workspace: ImageToUiWorkspace, request: unknown): Promise<ImageToUiZipExport | null> {
  const { buildOfflineExport, pickExport, confirmIncompleteExport } = workspace.options;
  const { document, revision } = workspace.readRevision(request);
  // Checked ahead of the dialog, so that nobody picks a place for a file that can't be built.
  if (!buildOfflineExport) throw new ImageToUiError("runtime_unavailable");
  const path = await pickExport(suggestedName(document.title, ".zip"));
  if (path === null) return null;
  workspace.requireEnabled();
  checkTarget(path, /\.zip$/i);
  const page = { html: revision.html, documentId: document.id, revisionId: revision.id };
  const { bytes, sha256, fileCount, complete, ...result } = await buildOfflineExport(page);
  const unresolved = result.unresolved.map(({ reference }) => reference);
  // Declining an incomplete export ends like a closed dialog: null, and no file.
  if (!complete && !(await confirmIncompleteExport(unresolved))) return null;
  // Building and asking took time, in which the plugin may have been disabled or the target
  // replaced, so both checks run again right before the write.
  workspace.requireEnabled();
  checkTarget(path, /\.zip$/i);
  await writeFileAtomic(path, bytes, { mode: 0o600 });
  return { path, sha256, fileCount, complete, unresolved };
}

/** The folder may lie behind links, but a link in place of the file would lead the writing elsewhere. */
function checkTarget(path: string, ending: RegExp): void {
  // lstat doesn't follow a link, so a link fails isFile even if it points to a regular file. A
  // missing file is fine.
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (ending.test(path) && (!found || found.isFile())) return;
  throw new ImageToUiError("invalid_request", "Invalid export path");
}
