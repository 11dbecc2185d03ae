// Many builds begin by emptying their folder, in which HTML Studio also saves the copies of pages that a user has edited.
import { existsSync } from "node:fs";
import { copyFile, link, mkdir, mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import type { BuildTraces } from "../unfinished/run-notes.ts";
import type { CommandResult } from "../wrangler/run-command.ts";

/** Hears what a kill at this moment would leave behind. */
export type NoteTraces = (traces: Partial<BuildTraces>) => void;

export const isEditedCopy = (path: string): boolean => /-edited(?:-earlier(?:-\d+)?)?\.html$/.test(path);

/** Puts back what a failed or stopped build has removed from its folder. Edited copies outlast every build. */
export async function keepingLastBuild(
  project: string,
  folder: string,
  build: () => Promise<CommandResult>,
  noteTraces: NoteTraces = () => {},
): Promise<CommandResult> {
  if (isInside(project, folder)) return build();
  // No build looks there, and a link takes no room.
  const modules = join(project, "node_modules");
  const kept = await mkdtemp(join(statsOf(modules)?.isDirectory() ? modules : tmpdir(), ".last-build-"));
  const lastBuild = { folder, kept, isReplaced: false };
  noteTraces({ lastBuild });
  try {
    await place(await filesIn(folder), folder, kept);
    const result = await build();
    lastBuild.isReplaced = result.code === 0;
    return result;
  } finally {
    noteTraces({ lastBuild });
    await restoreLastBuild(lastBuild);
    noteTraces({ lastBuild: undefined });
  }
}

export async function restoreLastBuild({ folder, kept, isReplaced }: NonNullable<BuildTraces["lastBuild"]>) {
  const names = await filesIn(kept);
  await place(isReplaced ? names.filter(isEditedCopy) : names, kept, folder);
  // A leftover there does no harm.
  await rm(kept, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)));
}

/** Gives the files of one folder a place in another, and leaves what is there already. */
async function place(names: readonly string[], from: string, to: string): Promise<void> {
  const missing = names.filter((name) => !existsSync(join(to, name)));
  for (const [folder, files] of Map.groupBy(missing, dirname)) {
    try {
      await mkdir(join(to, folder), { recursive: true });
      await Promise.all(files.map((name) => placeFile(join(from, name), join(to, name))));
    } catch (error) {
      console.warn("[publishing] Files of the last build can't be kept:", error);
    }
  }
}

const placeFile = (from: string, to: string) => link(from, to).catch(() => copyFile(from, to));
