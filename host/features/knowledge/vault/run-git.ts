import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { gitEnvironment, resolveGitExecutable } from "../../../core/programs/git.ts";
import { ProgramThread } from "../../../core/programs/program-thread.ts";
import type { ProgramOutcome } from "../../../core/programs/run-program.ts";
import { fullDiskIn } from "../../../core/storage/storage-failure.ts";
import { statIfPresent } from "./vault-files.ts";

const TIME_LIMIT_MS = 60_000;

/** Nothing in the user's own configuration may rewrite or hold up a commit of the vault. */
const settings = [
  "log.showSignature=false",
  "core.hooksPath=.git/no-hooks",
  "core.fsmonitor=false",
  "core.autocrlf=false",
].flatMap((setting) => ["-c", setting]);

/** Not the host's own thread: a commit that is killed at the host's end would leave its locks behind. */
const gitThread = new ProgramThread();

export const gitEntryOf = (vaultDir: string): string => join(vaultDir, ".git");

/** The ".git" of a submodule, for one, is a file that names the folder in which its repository lies. */
export function repositoryOf(vaultDir: string): string {
  const entry = gitEntryOf(vaultDir);
  const folder = statIfPresent(entry)?.isFile() && /^gitdir: (.+)/.exec(readFileSync(entry, "utf8"))?.[1];
  return folder ? resolve(vaultDir, folder) : entry;
}

/** Checkouts that are linked to one repository share its branches and objects. */
export function sharedPartOf(repository: string): string {
  const pointer = join(repository, "commondir");
  return statIfPresent(pointer) ? resolve(repository, readFileSync(pointer, "utf8").trim()) : repository;
}

/** Names the repository outright: left to search for one, git could find a checkout around the vault. */
export function git(
  vaultDir: string,
  args: readonly string[],
  { input, index }: { input?: string; index?: string } = {},
): Promise<ProgramOutcome> {
  const env = {
    ...gitEnvironment(),
    GIT_DIR: gitEntryOf(vaultDir),
    GIT_INDEX_FILE: index,
    GIT_WORK_TREE: undefined,
  };
  return gitThread.runProgram(resolveGitExecutable(), ["-C", vaultDir, "--literal-pathspecs", ...settings, ...args], {
    env,
    timeoutMs: TIME_LIMIT_MS,
    ...(input && { input }),
  });
}

/** Also for the placeholder of macOS, which only says how to install git. Git's own failures begin at 128. */
export const isMissing = ({ startError, exitCode }: ProgramOutcome): boolean =>
  startError !== null || (exitCode !== null && exitCode > 0 && exitCode < 128);

export function outputOf({ exitCode, stdout, stderr }: ProgramOutcome): string {
  if (exitCode === 0) return stdout.trim();
  throw fullDiskIn(stderr) ?? new Error(`The vault's git commit failed: ${stderr.trim() || "git did not finish"}`);
}
