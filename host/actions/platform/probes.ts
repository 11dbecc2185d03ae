// Short questions to a program, such as where it is or which version it has.
import { spawnSync } from "node:child_process";
import { installedProgram } from "../../core/programs/find-program.ts";
import { runProgram } from "../../core/programs/run-program.ts";

/** Returns a program's trimmed output, or null when it fails or prints nothing. */
export type CommandOutputResolver = (executable: string, args: readonly string[]) => string | null;

export const PROBE_TIMEOUT_MS = 5_000;
/** For a login shell and Python, which a busy machine takes long to start. */
const RESOLVER_TIMEOUT_MS = 15_000;
const MAX_OUTPUT_LENGTH = 65_536;

/** They would change what a node loads, or make the application's own executable pass for one. */
const NODE_VARIABLES = /^(NODE_OPTIONS|NODE_PATH|\w+_RUN_AS_NODE)$/i;

/** Like a resolver, but the host goes on meanwhile. Null also for a program that prints too much. */
export async function runReadonly(executable: string, args: readonly string[], environment = process.env) {
  const env = Object.fromEntries(Object.entries(environment).filter(([name]) => !NODE_VARIABLES.test(name)));
  const limits = { timeoutMs: PROBE_TIMEOUT_MS, killGraceMs: 0, outputLimit: 2 * MAX_OUTPUT_LENGTH };
  const { exitCode, timedOut, stdout } = await runProgram(executable, args, { env, ...limits });
  return (exitCode === 0 && !timedOut && stdout.length <= MAX_OUTPUT_LENGTH && stdout.trim()) || null;
}

export function defaultCommandOutputResolver(executable: string, args: readonly string[]): string | null {
  try {
    const { status, stdout } = spawnSync(installedProgram(executable), args, {
      encoding: "utf8",
      stdio: ["ignore", "pipe", "ignore"],
      timeout: RESOLVER_TIMEOUT_MS,
      killSignal: "SIGKILL",
      windowsHide: true,
    });
    return (status === 0 && stdout.trim()) || null;
  } catch {
    // A name that no program can have is one more program that doesn't start.
    return null;
  }
}
