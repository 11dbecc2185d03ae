import { lstatSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join, posix } from "node:path";
import type { WikiCommitRecord } from "../../../../shared/knowledge/articles.ts";
import { mendRepository } from "./mend-repository.ts";
import { hasLostBranch } from "./repository-damage.ts";
import { git, gitEntryOf, isMissing, outputOf, repositoryOf, sharedPartOf } from "./run-git.ts";
import { statIfPresent } from "./vault-files.ts";

const WIKI_COMMIT_PREFIX = "[wiki]";
/** No git of ours lives so long, and hardly a pull of the user's that brings large files. */
const LONGEST_LOCK_MS = 600_000;
/** What git keeps in a repository until its user ends a rebase, a merge or the like, or gives it up. */
const unfinishedWork = ["rebase-merge", "rebase-apply", "MERGE_HEAD", "CHERRY_PICK_HEAD", "REVERT_HEAD"];
const COMMITTER = "Corvanta <corvanta@localhost>";

let hasWarned = false;

export interface VaultCommit {
  /** Relative to the vault, with "/" separators. A path whose file is gone is committed as removed. */
  paths: readonly string[];
  message: string;
}

export interface MadeCommits {
  /** Of the last commit; null when it has nothing to change. */
  commitSha: string | null;
  /** Paths that git doesn't take while it takes others, such as one below a linked folder. */
  refused: readonly string[];
}

/**
 * Makes these commits of exactly their paths, leaving out those whose files are unchanged. Many commits cost no more than
 * one: starting git is what takes the time. Returns null when git is missing.
 */
export async function gitCommit(vaultDir: string, commits: readonly VaultCommit[]): Promise<MadeCommits | null> {
  try {
    return await makeCommits(vaultDir, commits);
  } catch (error) {
    if (!(await mendRepository(vaultDir))) throw error;
    return makeCommits(vaultDir, commits);
  }
}

async function makeCommits(vaultDir: string, commits: readonly VaultCommit[]): Promise<MadeCommits | null> {
  const checkout = await openRepository(vaultDir);
  if (!checkout) return null;
  const { head, isAway } = checkout;
  // A commit would end up in the user's unfinished work, or go with it when that is given up.
  const unfinished = unfinishedWork.find((name) => statIfPresent(join(repositoryOf(vaultDir), name)));
  if (isAway || unfinished) {
    throw new Error(`The vault's history waits until ${unfinished ?? "another state than a branch"} is left.`);
  }
  await removeDeadLocks(vaultDir);
  const paths = commits.flatMap((commit) => commit.paths);
  const isLinked = linkTest(vaultDir);
  const refused = [
    ...paths.filter(isLinked),
    ...(await stage(
      vaultDir,
      paths.filter((path) => !isLinked(path)),
    )),
  ];
  const changes = await stagedChanges(vaultDir);
  const asked = commits.map(({ paths, message }) => ({
    message,
    lines: paths.flatMap((path) => changes.get(path.normalize()) ?? []),
  }));
  const made = asked.filter(({ lines }) => lines.length > 0);
  if (made.length === 0) return { commitSha: null, refused };

  const stream = made.flatMap(({ message, lines }, index) => {
    const text = `${WIKI_COMMIT_PREFIX} ${message}\n`;
    const start = ["commit HEAD", "mark :1", `committer ${COMMITTER} now`, `data ${Buffer.byteLength(text)}`, text];
    return [...start, ...(index === 0 && head ? [`from ${head}`] : []), ...lines, ""];
  });
  const input = [...stream, "get-mark :1", "done", ""].join("\n");
  const importing = await git(vaultDir, ["fast-import", "--quiet", "--done", "--date-format=now"], { input });
  // Git leaves one at each failure.
  const report = /\bfast_import_crash_\d+$/m.exec(importing.stderr)?.[0];
  if (report) await rm(join(repositoryOf(vaultDir), report), { force: true });
  const last = outputOf(importing);
  // "commit" would do this by itself. A failure only leaves the repository larger. What the user had staged when an index
  // was damaged hangs on nothing, and must outlive this. The whole log tells a history of ours from one of the user's.
  await git(vaultDir, ["-c", "gc.reflogExpire=never", "gc", "--auto", "--quiet", "--no-prune"]);
  return { commitSha: made.at(-1) === asked.at(-1) ? last.slice(0, 7) : null, refused };
}

interface Checkout {
  /** The commit that is checked out; the empty text when there is none yet. */
  head: string;
  /** In a rebase, while an old state is looked at, or in a submodule, no branch is checked out. */
  isAway: boolean;
}

const askForCheckout = ["rev-parse", "--revs-only", "HEAD", "--symbolic-full-name", "HEAD"];

function checkoutIn(output: string): Checkout {
  const [head = "", branch] = output.split("\n");
  return { head, isAway: branch === "HEAD" };
}

/** Returns null when git is missing. */
async function openRepository(vaultDir: string): Promise<Checkout | null> {
  const outcome = await git(vaultDir, hasRepository(vaultDir) ? askForCheckout : ["init", "--quiet"]);
  if (isMissing(outcome)) {
    if (!hasWarned) console.warn("[doz-ariz] git is unavailable; articles are saved without history.");
    hasWarned = true;
    return null;
  }
  const checkout = checkoutIn(outputOf(outcome));
  if (!checkout.head && (await hasLostBranch(repositoryOf(vaultDir))))
    throw new Error("The vault's newest commit can't be found.");
  return checkout;
}

/** Git takes nothing behind a linked folder. */
function linkTest(vaultDir: string): (path: string) => boolean {
  const known = new Map<string, boolean>();
  function isLinked(path: string): boolean {
    const folder = posix.dirname(path);
    if (folder === ".") return false;
    const found =
      known.get(folder) ??
      (lstatSync(join(vaultDir, folder), { throwIfNoEntry: false })?.isSymbolicLink() || isLinked(folder));
    known.set(folder, found);
    return found;
  }
  return isLinked;
}

/** Stores the files. Git takes all of them or none, so those that it refuses are searched for, and returned. */
async function stage(vaultDir: string, paths: readonly string[]): Promise<string[]> {
  // Unlike "add", this also takes a removed file that git never knew.
  const staging = ["update-index", "--add", "--remove", "-z", "--stdin"];
  const { exitCode, stderr } = await git(vaultDir, staging, { input: paths.join("\0") });
  if (exitCode === 0) return [];
  // Fails if it isn't for a path that git failed.
  outputOf(await git(vaultDir, ["update-index", "--force-write-index"]));
  if (paths.length === 1) {
    console.warn(`Git doesn't take ${paths[0]} into the vault's history: ${stderr.trim()}`);
    return [...paths];
  }
  const middle = paths.length >> 1;
  return [...(await stage(vaultDir, paths.slice(0, middle))), ...(await stage(vaultDir, paths.slice(middle)))];
}

/** Returns for each staged path the line that tells "fast-import" its change. */
async function stagedChanges(vaultDir: string): Promise<Map<string, string>> {
  const raw = outputOf(await git(vaultDir, ["diff", "--cached", "--raw", "--no-abbrev", "--no-renames", "-z"]));
  return new Map(
    [...raw.matchAll(/:\d+ (\d+) \w+ (\w+) (\w)\0([^\0]+)\0/g)].map(([, mode, blob, status, path = ""]) => {
      const quoted = `"${path.replace(/["\\]/g, "\\$&").replaceAll("\n", "\\n")}"`;
      return [path.normalize(), status === "D" ? `D ${quoted}` : `M ${mode} ${blob} ${quoted}`];
    }),
  );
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

export async function gitLastCommit(vaultDir: string, path: string): Promise<string | null> {
  if (!hasRepository(vaultDir)) return null;
  const { stdout } = await git(vaultDir, ["log", "-1", "--format=%H", "--", path]);
  return stdout.slice(0, 7) || null;
}

/** A git that was killed leaves its locks behind. */
async function removeDeadLocks(vaultDir: string): Promise<void> {
  const repository = repositoryOf(vaultDir);
  const shared = sharedPartOf(repository);
  const branches = join(shared, "refs/heads");
  for (const folder of new Set([repository, shared, branches])) {
    // A branch may have folders in its name. `glob` would hold the host for some 30 ms at its first use.
    for (const name of await readdir(folder, { recursive: folder === branches }).catch(() => [])) {
      const lock = join(folder, name);
      const stats = name.endsWith(".lock") ? statIfPresent(lock) : undefined;
      if (stats?.isFile() && Date.now() - stats.mtimeMs > LONGEST_LOCK_MS) await rm(lock, { force: true });
    }
  }
}

/** Also where it's a link to a disk that is away. */
const hasRepository = (vaultDir: string) => lstatSync(gitEntryOf(vaultDir), { throwIfNoEntry: false }) !== undefined;
