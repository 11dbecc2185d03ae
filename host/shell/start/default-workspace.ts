/*
 * Derives the default workspace from the documents folder, creates it if it is missing and gives
 * back its path.
 */
import { mkdir } from "node:fs/promises";
import { posix, win32 } from "node:path";

/** The folder that a newly connected account works in, by the path rules of the documents folder itself. */
export function resolveDefaultCorvantaWorkspace(documentsPath: string): string {
  const documents = documentsPath.trim();
  if (!documents) throw new Error("Documents directory is unavailable.");
  // A drive letter decides on its own, whatever the platform: "C:/Docs" gives
  // "C:\Docs\Corvanta\corvanta_workspace", while "/home/docs" outside Windows keeps its slashes.
  const path = /^[A-Za-z]:[\\/]/.test(documents) || process.platform === "win32" ? win32 : posix;
  return path.join(documents, "Corvanta", "corvanta_workspace");
}

export async function ensureDefaultCorvantaWorkspace(
  documentsPath: string,
  dependencies: { mkdir?: (path: string, options: { recursive: true }) => Promise<unknown> } = {},
): Promise<string> {
  // Stands outside the `try`, so a blank documents path is reported in its own words.
  const workspace = resolveDefaultCorvantaWorkspace(documentsPath);
  try {
    await (dependencies.mkdir ?? mkdir)(workspace, { recursive: true });
  } catch (cause) {
    throw new Error("Unable to prepare the default Corvanta workspace.", { cause });
  }
  return workspace;
}
