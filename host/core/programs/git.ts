import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { canonicalPath } from "../path-identity.ts";
import { hostPlatform } from "../platform.ts";
import { carriedProgram, programsOnPath } from "./find-program.ts";
import { type ProgramOutcome, type RunOptions, runProgram } from "./run-program.ts";

const GIT_QUERY_TIMEOUT_MS = 10_000;

/** Plain "git" when it is carried or on the search path; an application started from the desktop often has a shorter one. */
export function resolveGitExecutable(): string {
  if (carriedProgram("git") || programsOnPath("git").length > 0) return "git";
  const usualPlaces =
    hostPlatform() === "win32"
      ? [join(process.env.ProgramFiles ?? "C:\\Program Files", "Git", "cmd", "git.exe")]
      : ["/opt/homebrew/bin/git", "/usr/local/bin/git"];
  return usualPlaces.find((path) => existsSync(path)) ?? "git";
}

/**
 * Nobody could answer a prompt of git, so it must fail instead of asking. A refresh of the index in passing would take a
 * lock from under the user's own git, and start a hook in each repository below.
 */
export const gitEnvironment = (): NodeJS.ProcessEnv => ({
  ...process.env,
  GIT_TERMINAL_PROMPT: "0",
  GIT_OPTIONAL_LOCKS: "0",
});

export function runGit(
  folder: string,
  args: readonly string[],
  options: Partial<RunOptions> = {},
): Promise<ProgramOutcome> {
  const defaults = { timeoutMs: GIT_QUERY_TIMEOUT_MS, env: gitEnvironment() };
  return runProgram(resolveGitExecutable(), ["-C", folder, ...args], { ...defaults, ...options });
}

/** The nearest folder at or above this one that holds a ".git", found without starting git. */
export function repositoryRootOf(folder: string): string | null {
  for (let path = canonicalPath(folder); ; path = dirname(path)) {
    if (existsSync(join(path, ".git"))) return path;
    if (dirname(path) === path) return null;
  }
}

/** The folder and those above it, as far as `last` or else the root. */
export function foldersUpTo(last: string | null, folder: string): string[] {
  const path = canonicalPath(folder);
  return path === last || dirname(path) === path ? [path] : [path, ...foldersUpTo(last, dirname(path))];
}

export async function isGitRepo(folder: string): Promise<boolean> {
  if (!folder) return false;
  const { stdout } = await runGit(folder, ["rev-parse", "--is-inside-work-tree"]);
  return stdout.trim() === "true";
}
