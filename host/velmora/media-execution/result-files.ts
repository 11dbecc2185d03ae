// A result is written under a temporary name and gets its own only when it is whole, so the name alone proves it.
import { createHash, randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { type FileHandle, mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { extname, join } from "node:path";
import { mediaIdentity, type VelmoraMediaReceipt } from "../../core/records/media-receipt-state.ts";
import { untilFree } from "../../core/storage/until-free.ts";

const randomPart = () => randomBytes(6).toString("hex");

/** The files of one generation in its output directory. */
export class ResultFiles {
  readonly #directory: string;
  readonly #basename: string;
  readonly #temporarySuffix: string;

  constructor({ ownerFingerprint, logicalTaskId, kind }: VelmoraMediaReceipt, directory: string) {
    const digest = createHash("sha256").update(mediaIdentity(ownerFingerprint, logicalTaskId)).digest("hex");
    this.#directory = directory;
    this.#basename = `velmora-${digest.slice(0, 32)}`;
    this.#temporarySuffix = kind === "image" ? "image.tmp" : "tmp";
  }

  path(suffix: string): string {
    return join(this.#directory, `${this.#basename}.${suffix}`);
  }

  /** The temporary files that a killed process left behind. */
  async leftovers(): Promise<string[]> {
    // A directory that can't be listed has nothing to offer.
    const names = await readdir(this.#directory).catch(() => []);
    const own = names.filter((name) => name.startsWith(`${this.#basename}.`) && name.endsWith(".tmp"));
    return own.map((name) => join(this.#directory, name));
  }

  /** Puts what `write` produces under the target's name, unless it throws. */
  async publish(target: string, write: (file: FileHandle) => Promise<void>): Promise<void> {
    await mkdir(this.#directory, { recursive: true });
    const temporary = this.path(`${randomPart()}.${this.#temporarySuffix}`);
    try {
      const file = await open(temporary, "wx");
      try {
        await write(file);
        await file.sync();
      } finally {
        await file.close();
      }
      // A file that has the name already is neither overwritten nor allowed to cost the paid result.
      if (existsSync(target)) {
        const aside = this.path(`${randomPart()}${extname(target)}`);
        await untilFree(() => rename(target, aside));
      }
      // Unlike a hard link this works on every disk, and unlike a copy it can't be left half done.
      await untilFree(() => rename(temporary, target));
    } finally {
      await rm(temporary, { force: true });
    }
  }
}
