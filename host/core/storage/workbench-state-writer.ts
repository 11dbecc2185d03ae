import { existsSync, linkSync, renameSync, rmSync } from "node:fs";
import { link, open, rename, rm } from "node:fs/promises";
import { hostPlatform } from "../platform.ts";
import { isVelmoraMediaDraftOwners } from "../records/media-draft-owners.ts";
import { isVelmoraMediaReceiptState } from "../records/media-receipt-state.ts";
import { temporaryName, writeFileAtomicSync, writeFileBeside, writeFileBesideSync } from "./atomic-file.ts";
import { keepAs } from "./damaged-files.ts";
import { isFullDisk } from "./storage-failure.ts";
import { untilFree, untilFreeSync } from "./until-free.ts";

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

/**
 * Writes the workbench's document, at once or in the background; an older document never replaces a newer one. The one that
 * it replaces stays beside it, for the day on which the file turns out to be damaged.
 */
export class WorkbenchStateWriter {
  /** The number of the newest write begun, and of the newest one that reached the file. */
  revision = 0;
  committedRevision = 0;
  /** False while the stored document must not be kept: it is damaged, or holds keys in the clear. Holds for one write. */
  keepsReplaced = true;
  /** A damaged file, and the name under which it stays. The next write that the disk takes sets it aside first. */
  toSetAside: { file: string; keptAt: string } | null = null;
  readonly #target: string | (() => string);

  constructor(target: string | (() => string)) {
    this.#target = target;
  }

  get storageFile(): string {
    return typeof this.#target === "string" ? this.#target : this.#target();
  }

  /** The document before the newest one. */
  get previousFile(): string {
    return `${this.storageFile}.previous`;
  }

  write(text: readonly Buffer[]): void {
    this.revision += 1;
    const { storageFile } = this;
    const replaced = temporaryName(storageFile);
    try {
      linkSync(storageFile, replaced);
    } catch {
      // The first write replaces nothing, and some disks know no second names.
    }
    try {
      const put = () =>
        writeFileBesideSync(storageFile, text, (temporary) => untilFreeSync(() => this.#replace(temporary)));
      try {
        put();
      } catch (error) {
        if (!this.#hasMadeRoom(error)) throw error;
        put();
      }
      this.committedRevision = this.revision;
      if (this.keepsReplaced) this.#keep(replaced);
      this.keepsReplaced = true;
    } finally {
      rmSync(replaced, { force: true });
    }
  }

  #replace(temporary: string): void {
    if (this.toSetAside) keepAs(this.toSetAside.file, this.toSetAside.keptAt);
    this.toSetAside = null;
    renameSync(temporary, this.storageFile);
  }

  #keep(replaced: string): void {
    try {
      renameSync(replaced, this.previousFile);
    } catch {
      // There may be none, and the newest document is saved all the same.
    }
  }

  /**
   * On a full disk nothing could be saved otherwise, not even the deletion that frees some space. The document before is
   * given up only while the newest one is known to be whole.
   */
  #hasMadeRoom(error: unknown): boolean {
    if (!isFullDisk(error) || !this.keepsReplaced || !existsSync(this.storageFile)) return false;
    try {
      rmSync(this.previousFile);
      return true;
    } catch {
      return false;
    }
  }

  /** A text that is still being put together gives way to every write begun since; null writes nothing. */
  async writeAsync(text: readonly Buffer[] | Promise<readonly Buffer[] | null>): Promise<void> {
    this.revision += 1;
    const { revision } = this;
    const pieces = await text;
    if (!pieces) return;
    try {
      await this.#put(pieces, revision);
    } catch (error) {
      if (!this.#hasMadeRoom(error)) throw error;
      await this.#put(pieces, revision);
    }
  }

  async #put(pieces: readonly Buffer[], revision: number): Promise<void> {
    const { storageFile, previousFile } = this;
    await writeFileBeside(storageFile, pieces, async (temporary) => {
      const replaced = temporaryName(storageFile);
      await link(storageFile, replaced).catch(() => {});
      let isKept = false;
      try {
        await untilFree(() => {
          if (revision <= this.committedRevision) return;
          // Without a wait after the test: another write could come in between.
          this.#replace(temporary);
          this.committedRevision = revision;
          isKept = this.keepsReplaced;
          this.keepsReplaced = true;
        });
      } finally {
        if (isKept) await freeInBackground(previousFile, () => rename(replaced, previousFile).catch(() => {}));
        await freeInBackground(replaced, () => rm(replaced, { force: true }));
      }
    });
  }
}

/**
 * Runs an action that takes the file its last name. A large file takes long to free, which the disk does only as it is
 * closed, and nobody need wait for that. Windows would refuse to replace a file that is held open.
 */
async function freeInBackground(path: string, takeName: () => Promise<void>): Promise<void> {
  const file = hostPlatform() === "win32" ? undefined : await open(path).catch(() => undefined);
  try {
    await takeName();
  } finally {
    // Nothing was written through it, so nothing is lost if this fails.
    file?.close().catch(() => {});
  }
}
