import { runGit } from "../../core/programs/git.ts";

/** The first look at a large project reads every file, and the user has asked for the commit. */
const PATIENCE_MS = 120_000;

/** Returns git's output; throws with its own words where it fails. */
export async function askGit(folder: string, args: readonly string[], env?: NodeJS.ProcessEnv): Promise<string> {
  const options = { timeoutMs: PATIENCE_MS, ...(env && { env }) };
  const { stdout, stderr, exitCode, timedOut, startError } = await runGit(folder, args, options);
  if (exitCode === 0) return stdout;
  if (timedOut) throw new Error(`Git took more than ${PATIENCE_MS / 60_000} minutes to look at the repository.`);
  throw startError ?? new Error(stderr.trim() || "Git could not look at the repository.");
}
