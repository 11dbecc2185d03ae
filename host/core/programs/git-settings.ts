import { runGit } from "./git.ts";
import type { RunOptions } from "./run-program.ts";

export interface GitSetting {
  name: string;
  value: string;
  /** The project has brought it along, and not the user. */
  isProjects: boolean;
}

/** All that hold in the folder, as `listGitSettings` reads them. Of several with one name the last counts. */
export async function readGitSettings(folder: string, timeoutMs?: number): Promise<GitSetting[] | null> {
  const listing = await listGitSettings(folder, ["--show-scope"], { ...(timeoutMs && { timeoutMs }) });
  const entries = listing?.matchAll(/([^\0]*)\0([^\0\n]*)(?:\n([^\0]*))?\0/g);
  if (!entries) return null;
  return [...entries].map(([, scope, name = "", value = "true"]) => {
    return { name, value, isProjects: scope === "local" || scope === "worktree" };
  });
}

/** Null where git itself fails of them, and so does nothing there. Throws where it doesn't tell all of them. */
export async function listGitSettings(
  folder: string,
  options: readonly string[],
  run: Partial<RunOptions>,
): Promise<string | null> {
  const { stdout, exitCode } = await runGit(folder, ["config", ...options, "--list", "-z"], run);
  if (exitCode === null || !isWholeListing(stdout)) throw new Error("The settings of the repository can't be read.");
  return exitCode === 0 ? stdout : null;
}

/** Output that was cut off at the limit ends in a note. */
export const isWholeListing = (output: string): boolean => output === "" || output.endsWith("\0");

/**
 * They outrank those of every repository, also for a git that another program starts. But git would take one whose name
 * was no valid text for another, and the repository's own would hold.
 */
export function withGitSettings(
  environment: NodeJS.ProcessEnv,
  settings: readonly (readonly string[])[],
): NodeJS.ProcessEnv {
  if (settings.flat().some((text) => text.includes("\ufffd")))
    throw new Error("Git was not run: a setting of the repository is no valid text.");
  const given = Number(environment.GIT_CONFIG_COUNT) || 0;
  const variables = settings.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${given + index}`, name],
    [`GIT_CONFIG_VALUE_${given + index}`, value],
  ]);
  return { ...environment, ...Object.fromEntries(variables), GIT_CONFIG_COUNT: String(given + settings.length) };
}
