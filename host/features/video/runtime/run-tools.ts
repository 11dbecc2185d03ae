/*
 * Runs programs with a bare environment, a time limit and capped output, and turns an unsuccessful
 * run into one fixed message. The media probe returns the program's text, while the signature
 * check cares only whether the run succeeded.
 */
import { runProgramForBytes } from "../../../core/programs/run-program.ts";

const MAX_PROBE_OUTPUT_BYTES = 1024 * 1024;
const TOOL_LIMIT_MS = 120_000;

/** Nothing of the host's environment reaches a program of the runtime. */
export const BARE_ENVIRONMENT = { LANG: "C", LC_ALL: "C" };

async function runTool(program: string, args: readonly string[], refusal: string, signal?: AbortSignal) {
  const { stdout, stderr, exitCode, startError } = await runProgramForBytes(program, args, {
    env: BARE_ENVIRONMENT,
    maxBytes: MAX_PROBE_OUTPUT_BYTES,
    outputLimit: 2_000,
    timeoutMs: TOOL_LIMIT_MS,
    signal,
  });
  // The message stays general; `cause` holds the start error if there was one, and otherwise what
  // the program wrote to stderr.
  if (exitCode !== 0 || !stdout) throw new Error(refusal, { cause: startError ?? stderr });
  return stdout.toString();
}

export function executeVideoCorvantaProbe(program: string, args: readonly string[], signal?: AbortSignal) {
  return runTool(program, args, "Video Corvanta media probe failed", signal);
}

export async function verifyVideoCorvantaMacSignature(path: string): Promise<void> {
  // `codesign` belongs to macOS, so other platforms are refused before a start is tried.
  if (process.platform !== "darwin") throw new Error("Video Corvanta macOS signature verifier is unavailable");
  const args = ["--verify", "--deep", "--strict", path];
  await runTool("/usr/bin/codesign", args, "Video Corvanta runtime signature verification failed");
}
