import { readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";

export interface ImageToUiPreloadConsent {
  /** Null if the user was never asked. */
  read(): boolean | null;
  write(allowed: boolean): Promise<void>;
}

/** Remembers whether the runtime may be downloaded in the background. */
export function createImageToUiPreloadConsent(root: string): ImageToUiPreloadConsent {
  const path = join(root, "runtime-preload-consent.json");
  return {
    read() {
      try {
        checkImageToUiPath(root, path);
        const stored: unknown = JSON.parse(readFileSync(path, "utf8"));
        return isRecord(stored) && stored.schemaVersion === 1 && stored.allowed === true;
      } catch (error) {
        // Whatever can't be read counts as a refusal: nothing is downloaded on a guess.
        return (error as NodeJS.ErrnoException).code === "ENOENT" ? null : false;
      }
    },
    async write(allowed) {
      checkImageToUiPath(root, path);
      await writeFileAtomic(path, JSON.stringify({ schemaVersion: 1, allowed }), { mode: 0o600 });
    },
  };
}
