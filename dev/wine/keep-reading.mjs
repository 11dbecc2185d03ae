// Holds a file open for most of the time, as a virus scanner or a backup does, and adds a mark to the tally each time.
import { appendFileSync, closeSync, openSync, readSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";

const [file, tally] = process.argv.slice(2);
for (;;) {
  try {
    const handle = openSync(file, "r");
    readSync(handle, Buffer.alloc(64));
    await wait(40);
    closeSync(handle);
    appendFileSync(tally, "|");
  } catch {
    // It isn't there yet, or is being replaced.
  }
  await wait(10);
}
