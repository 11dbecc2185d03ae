import { renameSync } from "node:fs";
import { link, rm } from "node:fs/promises";
import { isVelmoraMediaDraftOwners } from "../records/media-draft-owners.ts";
import { isVelmoraMediaReceiptState } from "../records/media-receipt-state.ts";
import { temporaryName, writeFileAtomicSync, writeFileBeside } from "./atomic-file.ts";
import { copyPlainData } from "./plain-copy.ts";

/** How long the event loop waits at most for a piece of the document's text. */
const sliceMilliseconds = 4;
const pieceLength = 1024 * 1024;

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

  write(document: object): void {
    this.revision += 1;
    writePersistedWorkbenchState(this.storageFile, document);
    this.committedRevision = this.revision;
  }

  /**
   * The document is copied at once: what the host changes afterwards belongs to the next write. One that is still being
   * put together may hold what was so when that began, and gives way to every write begun since; null writes nothing.
   */
  async writeAsync(document: object | Promise<object | null>): Promise<void> {
    this.revision += 1;
    const { revision, storageFile } = this;
    const finished = document instanceof Promise ? await document : document;
    if (!finished) return;
    validatePersistedWorkbenchState(finished);
    const pieces = inSlices(jsonParts(copyPlainData(finished), 3));
    await writeFileBeside(storageFile, pieces, async (temporary) => {
      // A large file takes long to free. Under a second name the old one outlives its replacement, to be freed elsewhere
      // than on the event loop; the first write has none, and some disks know no second names.
      const replaced = temporaryName(storageFile);
      await link(storageFile, replaced).catch(() => {});
      try {
        if (revision <= this.committedRevision) return;
        // Without a wait after the test: another write could come in between.
        renameSync(temporary, storageFile);
        this.committedRevision = revision;
      } finally {
        await rm(replaced, { force: true });
      }
    });
  }
}

/** A part of a document that has its text already. */
export class JsonText {
  readonly text: string;

  constructor(value: unknown) {
    this.text = JSON.stringify(value) ?? "null";
    Object.freeze(this);
  }
}

/** The compact JSON text of a value, its records and lists taken apart down to a depth. */
function* jsonParts(value: unknown, depth: number): Generator<string> {
  if (value instanceof JsonText) {
    yield value.text;
  } else if (depth === 0 || typeof value !== "object" || value === null) {
    yield JSON.stringify(value) ?? "null";
  } else if (Array.isArray(value)) {
    let separator = "";
    yield "[";
    for (const element of value) {
      yield separator;
      yield* jsonParts(element, depth - 1);
      separator = ",";
    }
    yield "]";
  } else {
    let separator = "";
    yield "{";
    for (const [name, member] of Object.entries(value)) {
      if (member === undefined) continue;
      yield `${separator}${JSON.stringify(name)}:`;
      yield* jsonParts(member, depth - 1);
      separator = ",";
    }
    yield "}";
  }
}

/** Joins the parts to pieces that each take a few milliseconds to make and to encode. */
function* inSlices(parts: Iterable<string>): Generator<string> {
  let piece = "";
  let deadline = performance.now() + sliceMilliseconds;
  for (const part of parts) {
    piece += part;
    if (performance.now() < deadline && piece.length < pieceLength) continue;
    yield piece;
    piece = "";
    deadline = performance.now() + sliceMilliseconds;
  }
  yield piece;
}
