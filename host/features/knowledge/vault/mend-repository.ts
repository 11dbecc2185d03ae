import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { lstat, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { uniqueMoment } from "../../../core/clock.ts";
import { temporaryName } from "../../../core/storage/atomic-file.ts";
import { keepAs, reportDamaged } from "../../../core/storage/damaged-files.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { isDamaged } from "./repository-damage.ts";
import { git, gitEntryOf, outputOf, repositoryOf } from "./run-git.ts";
import { statIfPresent } from "./vault-files.ts";

const holds = {
  "zh-CN": "知识库的修改历史（文章不受影响）",
  "en-US": "The edit history of your knowledge base (its articles aren't affected)",
};

/** Damaged repositories that were set aside, or of which the user was told, since the application started. */
const dealtWith = new Set<string>();

/**
 * For a git that has failed. Completes a repository whose making was cut off, makes a damaged index anew from the newest
 * commit, and sets aside a repository that can't take another commit. Returns whether another try is worth it.
 */
export async function mendRepository(vaultDir: string): Promise<boolean> {
  const repository = repositoryOf(vaultDir);
  const lacksHead = statIfPresent(repository)?.isDirectory() && !existsSync(join(repository, "HEAD"));
  if (lacksHead && !(await isUsersOwn(vaultDir))) {
    outputOf(await git(vaultDir, ["init", "--quiet"]));
    return true;
  }
  if (!(await isDamaged(repository))) return mendIndex(vaultDir);
  if (dealtWith.has(repository)) return false;
  dealtWith.add(repository);

  if (await isUsersOwn(vaultDir)) {
    reportDamaged({ holds, keptAt: repository, restored: "untouched" });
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

/** An index is damaged if git can't write a copy of it anew, while it can make one of the newest commit. */
async function mendIndex(vaultDir: string): Promise<boolean> {
  const path = join(repositoryOf(vaultDir), "index");
  const present = await readFile(path).catch(() => null);
  if (!present || hasItsDigest(present)) return false;
  const copy = temporaryName(path);
  try {
    await writeFile(copy, present);
    const rewriting = await git(vaultDir, ["update-index", "--force-write-index"], { index: copy });
    if (rewriting.exitCode === 0) return false;
    const head = outputOf(await git(vaultDir, ["rev-parse", "--revs-only", "HEAD"]));
    outputOf(await git(vaultDir, ["read-tree", head || "--empty"], { index: copy }));
    // It may tell what the user had staged.
    keepAs(path, `${path}.corrupt-${uniqueMoment()}`);
    await untilFree(() => rename(copy, path));
    return true;
  } finally {
    await rm(copy, { force: true });
  }
}

/** A whole index ends with the digest of what stands before it, unless the user's git is told to leave that out. */
function hasItsDigest(index: Buffer): boolean {
  const digests = [
    { algorithm: "sha1", size: 20 },
    { algorithm: "sha256", size: 32 },
  ];
  return digests.some(({ algorithm, size }) =>
    index.subarray(-size).equals(hash(algorithm, index.subarray(0, -size), "buffer")),
  );
}

/**
 * The user may keep the vault under a git of their own, or have worked in ours. Ours has a single branch, whose log is
 * whole and knows no commits but the application's. Earlier releases made them with "commit".
 */
async function isUsersOwn(vaultDir: string): Promise<boolean> {
  const repository = gitEntryOf(vaultDir);
  // A link, or a file that names another folder.
  if (!(await lstat(repository)).isDirectory()) return true;
  const read = (name: string) => readFile(join(repository, name), "utf8").catch(() => "");
  const [config, packedRefs, log] = await Promise.all(["config", "packed-refs", "logs/HEAD"].map(read));
  if (/^\s*\[(remote|extensions)\b/m.test(config!) || existsSync(join(repository, "worktrees"))) return true;

  const files = await readdir(join(repository, "refs"), { recursive: true, withFileTypes: true }).catch(() => []);
  const loose = files.filter((file) => file.isFile() && !file.name.endsWith(".lock"));
  const refs = new Set([
    ...loose.map(({ parentPath, name }) =>
      join(parentPath, name)
        .slice(repository.length + 1)
        .replaceAll("\\", "/"),
    ),
    ...[...packedRefs!.matchAll(/^\w+ (refs\/\S+)$/gm)].map(([, ref = ""]) => ref),
  ]);
  if (refs.size > 1 || [...refs].some((ref) => !ref.startsWith("refs/heads/"))) return true;
  return refs.size > 0 && !isOwnLog(log!);
}

/** Each commit must follow the one before it, from the first on. */
function isOwnLog(log: string): boolean {
  // What damaged the repository may have cut off the last line.
  const lines = log.split("\n").slice(0, -1);
  let last = "0".repeat(lines[0]?.indexOf(" ") ?? 0);
  const isNext = (line: string) => {
    const [, before, after = ""] =
      /^(\w+) (\w+) .*\t(?:fast-import|commit(?: \(initial\))?: \[wiki\] )/.exec(line) ?? [];
    const follows = before === last;
    last = after;
    return follows;
  };
  return lines.length > 0 && lines.every(isNext);
}
