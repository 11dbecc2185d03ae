/*
 * Creates the folder in which a page is edited outside the studio, holding the text as it was read
 * and a copy with the editing runtime injected. The folder's place and name follow from the page's
 * path and workspace alone, so preparing the same page again writes to the same two files.
 */
import { createHash } from "node:crypto";
import { basename, dirname, isAbsolute, join, parse } from "node:path";
import type { HtmlStudioSessionPaths } from "../../../../shared/publishing/html-studio.ts";
import { canonicalPath, isInside, pathKey } from "../../../core/path-identity.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { readHtmlStudioPreviewDocument } from "./documents.ts";
import { injectHtmlStudioRuntime } from "./editor-block.ts";

export function resolveHtmlStudioSessionRoot(sourcePath: string, workspacePath: string | null): string {
  const workspace = workspacePath?.trim() ?? "";
  // A workspace counts only if it is absolute and contains the page. "/work/site/a.html" with
  // workspace "/work" gives "/work/.html-studio"; without one it gives "/work/site/.html-studio".
  const holdsPage = isAbsolute(workspace) && isInside(sourcePath, workspace);
  return join(holdsPage ? workspace : dirname(sourcePath), ".html-studio");
}

/** The digest tells apart pages of one name in different folders. */
export function buildSessionDirectoryName(sourcePath: string): string {
  // "My page (1).html" becomes "My-page-1-", followed by a hyphen and ten hex digits.
  const name = parse(sourcePath)
    .name.replace(/[^\p{L}\p{N}]+/gu, "-")
    .slice(0, 40);
  return `${name}-${createHash("sha256").update(pathKey(sourcePath)).digest("hex").slice(0, 10)}`;
}

export async function prepareHtmlStudioSession(
  host: CorvantaBackendHost,
  sourcePath: string,
  workspacePath: string | null,
): Promise<HtmlStudioSessionPaths> {
  const { sourceHtmlPath, html } = await readHtmlStudioPreviewDocument(host, sourcePath);
  const root = resolveHtmlStudioSessionRoot(sourceHtmlPath, workspacePath);
  const sessionPath = join(root, buildSessionDirectoryName(sourceHtmlPath));
  // A project can bring either folder as a link to any place.
  const expected = join(canonicalPath(dirname(root)), basename(root), basename(sessionPath));
  // `expected` resolves links only above the ".html-studio" folder, so a link there is accepted,
  // while one at either of the two folders makes the paths differ. This must come before the
  // writes, which would otherwise follow the link.
  if (pathKey(canonicalPath(sessionPath)) !== pathKey(expected)) {
    throw new Error(`The HTML Studio session folder must not be a link: ${sessionPath}`);
  }
  const sourceCopyPath = join(sessionPath, "source.html");
  const editableHtmlPath = join(sessionPath, "editable.html");
  await writeFileAtomic(sourceCopyPath, html);
  await writeFileAtomic(editableHtmlPath, injectHtmlStudioRuntime(html));
  return { sessionPath, sourceCopyPath, editableHtmlPath };
}
