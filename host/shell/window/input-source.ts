import { execFile } from "node:child_process";
import { promisify } from "node:util";

/** Reads and selects the keyboard input source of macOS, by its id. */
export interface InputSourceRunner {
  read(): Promise<string | undefined>;
  select(id: string): Promise<boolean>;
}

export interface InputSourceController {
  /** Remembers the input source that the user types with, unless one is held already. */
  capture(): Promise<boolean>;
  /** Gives it back. */
  restore(): Promise<boolean>;
}

export function createMacosInputSourceController(
  runner: InputSourceRunner,
  platform: NodeJS.Platform = process.platform,
): InputSourceController {
  let held: string | undefined;
  const isMac = platform === "darwin";
  return {
    async capture() {
      if (!isMac) return false;
      if (held) return true;
      try {
        held = (await runner.read())?.trim() || undefined;
      } catch {
        // Without the helper the input source stays as the user left it.
      }
      return held !== undefined;
    },
    async restore() {
      if (!isMac || !held) return false;
      try {
        const selected = await runner.select(held);
        if (selected) held = undefined;
        return selected;
      } catch {
        return false;
      }
    },
  };
}

/** Asks a small native program that a packaged application carries; a checkout has none, so both calls fail. */
export function createSystemMacosInputSourceRunner(program: string): InputSourceRunner {
  const run = async (...args: string[]) => (await promisify(execFile)(program, args, { timeout: 2_000 })).stdout.trim();
  return { read: () => run("current"), select: async (id) => (await run("select", id)) === id };
}
