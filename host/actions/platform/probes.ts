// Short questions to a program, such as where it is or which version it has.
import { type SpawnSyncOptions, spawnSync } from "node:child_process";

/** Returns a program's trimmed output, or null when it fails or prints nothing. */
export type CommandOutputResolver = (executable: string, args: readonly string[]) => string | null;

export const PROBE_TIMEOUT_MS = 5_000;

/** They would change what a node loads, or make the application's own executable pass for one. */
const NODE_VARIABLES = /^(NODE_OPTIONS|NODE_PATH|\w+_RUN_AS_NODE)$/i;

export const defaultCommandOutputResolver: CommandOutputResolver = (executable, args) => probe(executable, args, {});

export const nodeProbeOutput: CommandOutputResolver = (executable, args) => {
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !NODE_VARIABLES.test(name)));
  return probe(executable, args, { env, maxBuffer: 65_536 });
};

function probe(executable: string, args: readonly string[], options: SpawnSyncOptions): string | null {
  try {
    const { status, stdout } = spawnSync(executable, args, {
      ...options,
      encoding: "utf8",
      stdio: ["ignore", "pipe", "ignore"],
      timeout: PROBE_TIMEOUT_MS,
      killSignal: "SIGKILL",
      windowsHide: true,
    });
    return (status === 0 && stdout.trim()) || null;
  } catch {
    // A name that no program can have is one more program that doesn't start.
    return null;
  }
}
