import { readFile } from "node:fs/promises";
import { SingleFlight } from "../../../core/single-flight.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";

/** The pictures that pages have ordered. Each is kept in its order's folder until a page with it is stored. */
export class PaidPictures {
  readonly #orders = new SingleFlight<Buffer, string>();
  readonly #protect: (paidWork: Promise<unknown>) => void;

  constructor(protect: (paidWork: Promise<unknown>) => void) {
    this.#protect = protect;
  }

  /** An order outlives the job that has sent it: the next try waits for it, or finds its picture. */
  obtain(path: string, order: () => Promise<Buffer>): Promise<Buffer> {
    return this.#orders.run(path, async () => {
      const kept = await readFile(path).catch(() => null);
      if (kept) return kept;
      const ordered = order();
      this.#protect(ordered.catch(() => {}));
      const picture = await ordered;
      await writeFileAtomic(path, picture, { mode: 0o600 }).catch((error) => {
        // The page that waits for it can still be made.
        console.warn("[image-to-ui] A picture could not be kept:", error);
      });
      return picture;
    });
  }
}
