// Windows refuses to replace a file, and to move a folder, while somebody reads what is there: another program, a virus
// scanner that looks at each new file, or a reader of our own.
import { setTimeout as wait } from "node:timers/promises";
import { hostPlatform, type Platform } from "../platform.ts";

const patienceMs = 5_000;
/** Nothing else happens meanwhile, neither here nor in the window. */
const patienceOfSyncMs = 1_000;
const pauseMs = 20;

/** Elsewhere these refuse for good. */
const isHeld = (error: unknown, platform: Platform): boolean =>
  platform === "win32" && ["EPERM", "EACCES", "EBUSY"].includes((error as NodeJS.ErrnoException).code ?? "");

/** Puts a file or folder in its place, and tries again for some seconds while somebody holds what is moved or replaced. */
export async function untilFree(put: () => void | Promise<void>, platform = hostPlatform()): Promise<void> {
  for (const end = Date.now() + patienceMs; ; await wait(pauseMs)) {
    try {
      return await put();
    } catch (error) {
      if (!isHeld(error, platform) || Date.now() > end) throw error;
    }
  }
}

export function untilFreeSync(put: () => void, platform = hostPlatform()): void {
  const end = Date.now() + patienceOfSyncMs;
  while (!wasPut(put, platform, end)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseMs);
}

function wasPut(put: () => void, platform: Platform, end: number): boolean {
  try {
    put();
    return true;
  } catch (error) {
    if (!isHeld(error, platform) || Date.now() > end) throw error;
    return false;
  }
}
