import { renameSync } from "node:fs";
import { link, open, rm } from "node:fs/promises";
import { isVelmoraMediaDraftOwners } from "../records/media-draft-owners.ts";
import { isVelmoraMediaReceiptState } from "../records/media-receipt-state.ts";
import { temporaryName, writeFileAtomicSync, writeFileBeside } from "./atomic-file.ts";
import { untilFree } from "./until-free.ts";

/** Fails on a document that must not take the place of the stored one. */
export function validatePersistedWorkbenchState(document: object): void {
  if ("velmoraMediaReceipts" in document && !isVelmoraMediaReceiptState(document.velmoraMediaReceipts)) {
    throw new Error("Invalid Velmora media receipt persistence state");
  }
  if ("velmoraMediaDraftOwners" in document && !isVelmoraMediaDraftOwners(document.velmoraMediaDraftOwners)) {
    throw new Error("Invalid Velmora media draft ownership state");
  }
}

export function writePersistedWorkbenchState(storageFile: string, document: object): void {
  validatePersistedWorkbenchState(document);
  writeFileAtomicSync(storageFile, JSON.stringify(document, null, 2));
}

/** Writes the workbench's document, at once or in the background; an older document never replaces a newer one. */
export class WorkbenchStateWriter {
  /** The number of the newest write begun, and of the newest one that reached the file. */
  revision = 0;
  committedRevision = 0;
  readonly #target: string | (() => string);

  constructor(target: string | (() => string)) {
    this.#target = target;
  }

  get storageFile(): string {
    return typeof this.#target === "string" ? this.#target : this.#target();
  }

  write(text: readonly Buffer[]): void {
    this.revision += 1;
    writeFileAtomicSync(this.storageFile, text);
    this.committedRevision = this.revision;
  }

  /** A text that is still being put together gives way to every write begun since; null writes nothing. */
  async writeAsync(text: readonly Buffer[] | Promise<readonly Buffer[] | null>): Promise<void> {
    this.revision += 1;
    const { revision, storageFile } = this;
    const pieces = await text;
    if (!pieces) return;
    await writeFileBeside(storageFile, pieces, async (temporary) => {
      // A large file takes long to free. Under a second name the old one outlives its replacement, to be freed elsewhere
      // than on the event loop; the first write has none, and some disks know no second names.
      const replaced = temporaryName(storageFile);
      await link(storageFile, replaced).catch(() => {});
      try {
        await untilFree(() => {
          if (revision <= this.committedRevision) return;
          // Without a wait after the test: another write could come in between.
          renameSync(temporary, storageFile);
          this.committedRevision = revision;
        });
      } finally {
        await removeWithoutWaiting(replaced);
      }
    });
  }
}

/** Returns when the name is gone. The disk frees an open file only as it is closed, and nobody need wait for that. */
async function removeWithoutWaiting(path: string): Promise<void> {
  const file = await open(path).catch(() => undefined);
  try {
    await rm(path, { force: true });
  } finally {
    // Nothing was written through it, so nothing is lost if this fails.
    file?.close().catch(() => {});
  }
}
