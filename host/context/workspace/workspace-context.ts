// A quick look at a workspace. It is taken for every prompt, so it reads little and never holds up other work.
import type { Dirent } from "node:fs";
import { opendir } from "node:fs/promises";
import { join } from "node:path";
import type { WorkspaceContext } from "../../../shared/workspace/workspace-context.ts";
import { collectGitOverview, noRepository } from "./git-overview.ts";
import { skippedFolders } from "./skipped-folders.ts";

type Scan = Omit<WorkspaceContext, "git">;

const deepestLevel = 2;
const entriesPerFolder = 60;
const mostSampleFiles = 8;
const mostSampleFolders = 6;

export function createEmptyWorkspaceContext(): WorkspaceContext {
  return { fileCount: 0, directoryCount: 0, sampleFiles: [], sampleDirectories: [], git: noRepository() };
}

/** The counts are of the entries that the scan met, not of the whole tree. */
export async function collectWorkspaceContext(workspacePath: string): Promise<WorkspaceContext> {
  const context = createEmptyWorkspaceContext();
  if (!workspacePath) return context;
  const scan = collectWorkspaceEntries(workspacePath, "", context, 0);
  const [, git] = await Promise.all([scan, collectGitOverview(workspacePath)]);
  return { ...context, git };
}

async function collectWorkspaceEntries(workspacePath: string, folder: string, scan: Scan, depth: number) {
  const { sampleFiles, sampleDirectories } = scan;
  const hasEnough = sampleFiles.length >= mostSampleFiles && sampleDirectories.length >= mostSampleFolders;
  if (depth > deepestLevel || hasEnough) return;
  for (const entry of await firstEntries(join(workspacePath, folder))) {
    const path = join(folder, entry.name);
    if (entry.isFile()) {
      scan.fileCount += 1;
      if (sampleFiles.length < mostSampleFiles) sampleFiles.push({ path, kind: "file" });
    } else if (entry.isDirectory() && !skippedFolders.has(entry.name)) {
      scan.directoryCount += 1;
      if (sampleDirectories.length < mostSampleFolders) sampleDirectories.push({ path, kind: "directory" });
      await collectWorkspaceEntries(workspacePath, path, scan, depth + 1);
    }
  }
}

async function firstEntries(folder: string): Promise<Dirent[]> {
  const entries: Dirent[] = [];
  try {
    for await (const entry of await opendir(folder, { bufferSize: entriesPerFolder })) {
      if (entries.push(entry) === entriesPerFolder) break;
    }
  } catch {
    // A folder that is gone or protected counts as empty; it must not hide the rest of the workspace.
  }
  return entries;
}
