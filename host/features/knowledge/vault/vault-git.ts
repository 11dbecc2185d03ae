import { existsSync } from "node:fs";
import { glob, rm } from "node:fs/promises";
import { join } from "node:path";
import type { WikiCommitRecord } from "../../../../shared/knowledge/articles.ts";
import { gitEnvironment, runGit } from "../../../core/programs/git.ts";
import type { ProgramOutcome } from "../../../core/programs/run-program.ts";
import { statIfPresent } from "./vault-files.ts";

const WIKI_COMMIT_PREFIX = "[wiki]";
const TIME_LIMIT_MS = 60_000;

/** Nothing in the user's own configuration may sign, rewrite or hold up a commit of the vault. */
const settings = [
  "user.name=Corvanta",
  "user.email=corvanta@localhost",
  "commit.gpgSign=false",
  "log.showSignature=false",
  "core.hooksPath=.git/no-hooks",
  "core.fsmonitor=false",
  "core.autocrlf=false",
].flatMap((setting) => ["-c", setting]);

let hasWarned = false;

/** Commits exactly these vault-relative paths. Returns null when they are unchanged, or when git is missing. */
export async function gitCommit(vaultDir: string, paths: readonly string[], message: string): Promise<string | null> {
  const opened = await git(vaultDir, hasRepository(vaultDir) ? ["--version"] : ["init", "--quiet"]);
  if (opened.exitCode !== 0) {
    if (!hasWarned) console.warn("[doz-ariz] git is unavailable; articles are saved without history.");
    hasWarned = true;
    return null;
  }
  await removeDeadLocks(vaultDir);
  // Unlike "add", this also takes a removed file that git never knew.
  outputOf(await git(vaultDir, ["update-index", "--add", "--remove", "--", ...paths]));
  if (!outputOf(await git(vaultDir, ["diff", "--cached", "--name-only", "--", ...paths]))) return null;
  outputOf(
    await git(vaultDir, ["commit", "--quiet", "--only", "-m", `${WIKI_COMMIT_PREFIX} ${message}`, "--", ...paths]),
  );
  return outputOf(await git(vaultDir, ["rev-parse", "--short", "HEAD"]));
}

/** Newest first; empty when the history can't be read. */
export async function gitLogWiki(vaultDir: string, limit: number): Promise<WikiCommitRecord[]> {
  if (!hasRepository(vaultDir)) return [];
  const ours = `--grep=^${WIKI_COMMIT_PREFIX.replace(/[[\]]/g, "\\$&")}`;
  const { exitCode, stdout } = await git(vaultDir, [
    "log",
    "-n",
    `${limit}`,
    "--basic-regexp",
    ours,
    "--pretty=format:%h%x1f%s%x1f%cI",
  ]);
  if (exitCode !== 0 || !stdout) return [];
  return stdout.split("\n").map((line) => {
    const [sha = "", subject = "", isoDate = ""] = line.split("\x1f");
    return { sha, subject, isoDate };
  });
}

/** A git that was killed leaves its locks behind. None of ours lives longer than the time limit. */
async function removeDeadLocks(vaultDir: string): Promise<void> {
  for await (const name of glob([".git/*.lock", ".git/refs/heads/*.lock"], { cwd: vaultDir })) {
    const lock = join(vaultDir, name);
    const stats = statIfPresent(lock);
    if (stats && Date.now() - stats.mtimeMs > TIME_LIMIT_MS) await rm(lock, { force: true });
  }
}

const hasRepository = (vaultDir: string) => existsSync(join(vaultDir, ".git"));

/** Names the repository outright: left to search for one, git could find a checkout around the vault. */
function git(vaultDir: string, args: readonly string[]): Promise<ProgramOutcome> {
  const repository = join(vaultDir, ".git");
  const env = {
    ...gitEnvironment(),
    GIT_DIR: repository,
    GIT_INDEX_FILE: join(repository, "index"),
    GIT_WORK_TREE: undefined,
  };
  return runGit(vaultDir, ["--literal-pathspecs", ...settings, ...args], { env, timeoutMs: TIME_LIMIT_MS });
}

function outputOf({ exitCode, stdout, stderr }: ProgramOutcome): string {
  if (exitCode !== 0) throw new Error(`The vault's git commit failed: ${stderr.trim() || "git did not finish"}`);
  return stdout.trim();
}
