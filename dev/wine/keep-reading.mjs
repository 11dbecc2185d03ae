// Holds a file open for most of the time, as a virus scanner or a backup does, and tells how often it could.
import { closeSync, openSync, readSync, writeFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";

const [file, tally] = process.argv.slice(2);
for (let times = 1; ; times++) {
  try {
    const handle = openSync(file, "r");
    readSync(handle, Buffer.alloc(64));
    await wait(40);
    closeSync(handle);
    writeFileSync(tally, String(times));
  } catch {
    // It isn't there yet, or is being replaced.
  }
  await wait(10);
}
