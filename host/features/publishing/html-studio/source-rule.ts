/*
 * Decides which paths the studio accepts: an absolute path to an existing regular file with an
 * HTML ending. One function returns the refusal as text, the other turns it into an exception for
 * operations that can't go on.
 */
import { existsSync, statSync } from "node:fs";
import { isAbsolute } from "node:path";
import { isHtmlArtifactPath } from "../../../../shared/publishing/publish-source.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";

/** Returns why the studio refuses a path, or null if it takes it. */
export function validateHtmlStudioSourcePath(sourcePath: string): string | null {
  const path = sourcePath.trim();
  if (!path) return "HTML Studio requires a source HTML path.";
  if (!isAbsolute(path)) return `HTML Studio requires an absolute path: ${path}`;
  if (!existsSync(path)) return `HTML source does not exist: ${path}`;
  try {
    if (!statSync(path).isFile()) return `HTML source must be a file: ${path}`;
  } catch (error) {
    // The file may vanish after the existence check, and `statSync` then throws; that too is
    // returned as a refusal.
    return `Unable to read HTML source: ${errorMessage(error)}`;
  }
  return isHtmlArtifactPath(path) ? null : `HTML Studio only supports .html or .htm files: ${path}`;
}

/** Returns the trimmed path, or throws the refusal. */
export function acceptedSourcePath(sourcePath: unknown): string {
  // Anything but a string is treated as empty and gets the refusal for a missing path.
  const path = typeof sourcePath === "string" ? sourcePath.trim() : "";
  const refusal = validateHtmlStudioSourcePath(path);
  if (refusal) throw new Error(refusal);
  return path;
}
