// Many builds begin by emptying their folder, in which HTML Studio also saves the copies of pages that a user has edited.
import { existsSync } from "node:fs";
import { copyFile, link, mkdir, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import type { CommandResult } from "../wrangler/run-command.ts";

export const isEditedCopy = (path: string): boolean => /-edited(?:-earlier(?:-\d+)?)?\.html$/.test(path);

/** Puts back what a failed or stopped build has removed from its folder. Edited copies outlast every build. */
export async function keepingLastBuild(
  project: string,
  folder: string,
  build: () => Promise<CommandResult>,
): Promise<CommandResult> {
  if (isInside(project, folder)) return build();
  // No build looks there, and a link takes no room.
  const modules = join(project, "node_modules");
  const kept = await mkdtemp(join(statsOf(modules)?.isDirectory() ? modules : tmpdir(), ".last-build-"));
  try {
    const names = await filesIn(folder);
    for (const name of names) await place(join(folder, name), join(kept, name));
    let isBuilt = false;
    try {
      const result = await build();
      isBuilt = result.code === 0;
      return result;
    } finally {
      for (const name of names) if (!isBuilt || isEditedCopy(name)) await place(join(kept, name), join(folder, name));
    }
  } finally {
    await rm(kept, { recursive: true, force: true, maxRetries: 3 });
  }
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)));
}

/** Leaves a file that is there. */
async function place(from: string, to: string): Promise<void> {
  if (existsSync(to)) return;
  try {
    await mkdir(dirname(to), { recursive: true });
    await link(from, to).catch(() => copyFile(from, to));
  } catch (error) {
    console.warn("[publishing] A file of the last build can't be kept:", error);
  }
}
