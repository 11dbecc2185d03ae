import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { lstat, readFile, rename } from "node:fs/promises";
import { join } from "node:path";
import { uniqueMoment } from "../../../core/clock.ts";
import { temporaryName } from "../../../core/storage/atomic-file.ts";
import { keepAs, reportDamaged } from "../../../core/storage/damaged-files.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { git, isMissing, outputOf, repositoryOf } from "./run-git.ts";
import { unlessMissing } from "./vault-files.ts";

const holds = {
  "zh-CN": "知识库的修改历史（文章不受影响）",
  "en-US": "The edit history of your knowledge base (its articles aren't affected)",
};

/** Repositories of the user's own that can't be read, and of which the user has been told. */
const toldOf = new Set<string>();

/**
 * For a git that has failed. Makes a damaged index anew from the newest commit, and sets aside a repository whose newest
 * commit can't be read. Returns whether there was something to mend, so that another try is worth it.
 */
export async function mendRepository(vaultDir: string): Promise<boolean> {
  const repository = repositoryOf(vaultDir);
  // Without an index, this reads all of the newest commit and nothing else.
  const reading = ["diff", "--cached", "--no-renames", "--no-patch"];
  const outcome = await git(vaultDir, reading, { index: temporaryName(join(repository, "index")) });
  if (isMissing(outcome) || outcome.exitCode === null) return false;
  if (outcome.exitCode === 0 && !(await hasLostBranch(vaultDir))) return mendIndex(vaultDir);

  if (await isUsersOwn(repository)) {
    if (!toldOf.has(repository)) reportDamaged({ holds, keptAt: repository, restored: "untouched" });
    toldOf.add(repository);
    return false;
  }
  const hadCommits = existsSync(join(repository, "logs", "HEAD"));
  const keptAt = `${repository}.corrupt-${uniqueMoment()}`;
  await untilFree(() => rename(repository, keptAt));
  console.warn(`The vault's damaged repository is kept as ${keptAt}.`);
  // One whose making was cut off has nothing to miss.
  if (hadCommits) reportDamaged({ holds, keptAt, restored: "nothing" });
  return true;
}

/** Git takes a branch whose file is damaged or gone for one without commits. Its log tells that it had some. */
export async function hasLostBranch(vaultDir: string): Promise<boolean> {
  const repository = repositoryOf(vaultDir);
  const head = await readFile(join(repository, "HEAD"), "utf8").catch(() => "");
  const branch = /^ref: (.+)$/m.exec(head)?.[1];
  if (!branch || !existsSync(join(repository, "logs", branch))) return false;
  const { exitCode } = await git(vaultDir, ["rev-parse", "--verify", "--quiet", "HEAD"]);
  return exitCode !== null && exitCode > 0;
}

async function mendIndex(vaultDir: string): Promise<boolean> {
  const path = join(repositoryOf(vaultDir), "index");
  const present = await unlessMissing(readFile(path));
  if (!present || isWholeIndex(present)) return false;
  const anew = temporaryName(path);
  const { stdout: head } = await git(vaultDir, ["rev-parse", "--revs-only", "HEAD"]);
  outputOf(await git(vaultDir, ["read-tree", head.trim() || "--empty"], { index: anew }));
  // It may tell what the user had staged.
  keepAs(path, `${path}.corrupt-${uniqueMoment()}`);
  await untilFree(() => rename(anew, path));
  return true;
}

/** An index ends with the digest of what stands before it, or with zeros where the user's git is told to leave that out. */
function isWholeIndex(index: Buffer): boolean {
  if (index.toString("latin1", 0, 4) !== "DIRC") return false;
  return ["sha1", "sha256"].some((algorithm) => {
    const digest = hash(algorithm, "", "buffer");
    const end = index.subarray(-digest.length);
    return end.every((byte) => byte === 0) || end.equals(hash(algorithm, index.subarray(0, -digest.length), "buffer"));
  });
}

/**
 * The user may keep the vault under a git of their own, whose repository can need what isn't there at the moment. Ours is
 * a plain folder without a remote, and its log knows only the commits of "fast-import".
 */
async function isUsersOwn(repository: string): Promise<boolean> {
  if (!(await lstat(repository)).isDirectory()) return true;
  const read = (name: string) => readFile(join(repository, name), "utf8").catch(() => "");
  const [config, log] = await Promise.all([read("config"), read("logs/HEAD")]);
  return /^\s*\[(remote|extensions)\b/m.test(config) || /\t(?!fast-import)\w/.test(log);
}
