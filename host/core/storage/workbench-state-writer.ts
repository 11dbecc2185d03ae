import { renameSync } from "node:fs";
import { isVelmoraMediaDraftOwners } from "../records/media-draft-owners.ts";
import { writeFileAtomicSync, writeFileBeside } from "./atomic-file.ts";
import { copyPlainData } from "./plain-copy.ts";

/** How long the event loop waits at most for a piece of the document's text. */
const sliceMilliseconds = 4;

/** Fails on a document that must not take the place of the stored one. */
export function validatePersistedWorkbenchState(document: object): void {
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

  /** The document is copied at once: what the host changes afterwards belongs to the next write. */
  async writeAsync(document: object): Promise<void> {
    validatePersistedWorkbenchState(document);
    this.revision += 1;
    const { revision, storageFile } = this;
    const pieces = inSlices(jsonParts(copyPlainData(document), 2));
    await writeFileBeside(storageFile, pieces, (temporary) => {
      if (revision <= this.committedRevision) return;
      // Without a wait after the test: another write could come in between.
      renameSync(temporary, storageFile);
      this.committedRevision = revision;
    });
  }
}

/** The compact JSON text of a value, its records and lists taken apart down to a depth. */
function* jsonParts(value: unknown, depth: number): Generator<string> {
  if (depth === 0 || typeof value !== "object" || value === null) {
    yield JSON.stringify(value) ?? "null";
    return;
  }
  const isList = Array.isArray(value);
  let separator = "";
  yield isList ? "[" : "{";
  for (const [name, member] of Object.entries(value)) {
    if (member === undefined && !isList) continue;
    yield isList ? separator : `${separator}${JSON.stringify(name)}:`;
    yield* jsonParts(member, depth - 1);
    separator = ",";
  }
  yield isList ? "]" : "}";
}

/** Joins the parts to pieces that each take a few milliseconds to make. */
function* inSlices(parts: Iterable<string>): Generator<string> {
  let piece = "";
  let deadline = performance.now() + sliceMilliseconds;
  for (const part of parts) {
    piece += part;
    if (performance.now() < deadline) continue;
    yield piece;
    piece = "";
    deadline = performance.now() + sliceMilliseconds;
  }
  yield piece;
}
