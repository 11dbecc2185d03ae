import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { vi } from "vitest";

/** Takes the place of the system's browser, and only notes the address. Start the application with its `PATH`. */
export function replaceSystemBrowser(dataFolder: string) {
  const programs = join(dataFolder, "programs");
  const opened = join(programs, "opened");
  mkdirSync(programs, { recursive: true });
  for (const name of ["xdg-open", "open"]) {
    writeFileSync(join(programs, name), `#!/bin/sh\nprintf %s "$1" > "$0.new"; mv "$0.new" '${opened}'`, {
      mode: 0o755,
    });
  }
  return {
    PATH: programs + delimiter + process.env.PATH,
    async openedAddress(): Promise<string> {
      const address = await vi.waitFor(() => readFileSync(opened, "utf8"), { timeout: 30_000 });
      rmSync(opened);
      return address;
    },
  };
}
