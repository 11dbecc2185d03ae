// An import leaves a mark while it runs, so that the next start can tell that a kill has cut it short.
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { sourcesFolder } from "./source-manifest.ts";
import type { WorkControl } from "./source-work.ts";

const markOf = (vaultDir: string) => join(sourcesFolder(vaultDir), "import-under-way");

export async function markedWhileRunning<Result>(
  vaultDir: string,
  control: WorkControl,
  run: (control: WorkControl) => Promise<Result>,
): Promise<Result> {
  let marked = 0;
  function onProgress(done: number, total: number): void {
    if (total !== marked) writeFileAtomicSync(markOf(vaultDir), `${total}`);
    marked = total;
    control.onProgress(done, total);
  }
  try {
    return await run({ ...control, onProgress });
  } finally {
    await rm(markOf(vaultDir), { force: true });
  }
}

/** How many files the import was to take that the last run left in the middle; 0 for none. */
export async function interruptedImportSize(vaultDir: string): Promise<number> {
  return Number(await readFile(markOf(vaultDir), "utf8").catch(() => "")) || 0;
}
