import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { isImageToUiId } from "../ids.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";

/** An upload that a paid picture is stored as. */
export interface StoredAsset {
  jobId: string;
  inputId: string;
}

/** The single picture that was ordered last. It stays until the next one, however often the page or the process ends. */
export class LatestAsset {
  readonly #root: string;
  readonly #path: string;
  #order: Promise<unknown> = Promise.resolve();

  constructor(root: string) {
    this.#root = root;
    this.#path = join(root, "latest-asset.json");
  }

  /** Makes those who look for the picture wait for this one. */
  expect<Result>(order: Promise<Result>): Promise<Result> {
    // Whoever has ordered it hears of the failure.
    this.#order = order.catch(() => {});
    return order;
  }

  async whenSettled(): Promise<StoredAsset | null> {
    await this.#order;
    return this.read();
  }

  read(): StoredAsset | null {
    checkImageToUiPath(this.#root, this.#path);
    if (!existsSync(this.#path)) return null;
    try {
      const { jobId, inputId } = Object(JSON.parse(readFileSync(this.#path, "utf8")));
      return isImageToUiId(jobId) && isImageToUiId(inputId) ? { jobId, inputId } : null;
    } catch {
      // Without this note the next picture can be made all the same.
      return null;
    }
  }

  keep(asset: StoredAsset): void {
    checkImageToUiPath(this.#root, this.#path);
    writeFileAtomicSync(this.#path, JSON.stringify(asset), { mode: 0o600 });
  }
}
