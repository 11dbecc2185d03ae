import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { inflate } from "node:zlib";
import { sharedPartOf } from "./run-git.ts";
import { unlessMissing } from "./vault-files.ts";

const MAX_OBJECT_BYTES = 64 * 1024 * 1024;

const isCommitId = (text: string) => /^([0-9a-f]{40}|[0-9a-f]{64})\s*$/.test(text);

const branchIn = (head: string) => /^ref: *(refs\/\S+)\s*$/.exec(head)?.[1];

/** Git takes a branch whose file is damaged or gone for one without commits. Its file or its log tells that it had some. */
export async function hasLostBranch(repository: string): Promise<boolean> {
  const branch = branchIn(await readFile(join(repository, "HEAD"), "utf8").catch(() => ""));
  return (
    branch !== undefined &&
    [branch, join("logs", branch)].some((name) => existsSync(join(sharedPartOf(repository), name)))
  );
}

/**
 * Whether a file is damaged without which no commit can be made. Reads the files themselves, since git also fails for
 * reasons outside the repository. What can't be read, or lies elsewhere, proves nothing.
 */
export async function isDamaged(repository: string): Promise<boolean> {
  try {
    const head = await readFile(join(repository, "HEAD"), "utf8");
    const shared = sharedPartOf(repository);
    const read = (name: string) => readFile(join(shared, name), "utf8");
    const branch = branchIn(head);
    // In this order, since a git that packs the branches at this moment removes each file last.
    const loose = branch ? await unlessMissing(read(branch)) : head;
    const packedRefs = (await unlessMissing(read("packed-refs"))) ?? "";
    const config = (await unlessMissing(read("config"))) ?? "";
    if ((config + packedRefs).includes("\0")) return true;

    const packed = packedRefs.split("\n").find((line) => line.endsWith(` ${branch}`));
    const commit = loose ?? packed?.split(" ")[0];
    if (commit === undefined) return existsSync(join(shared, "logs", branch ?? "HEAD"));
    return !isCommitId(commit) || (await isObjectDamaged(shared, commit.trim()));
  } catch {
    return false;
  }
}

/** Looks at a commit or a list of files, and at the lists below it. */
async function isObjectDamaged(repository: string, id: string): Promise<boolean> {
  const file = await unlessMissing(readFile(join(repository, "objects", id.slice(0, 2), id.slice(2))));
  // It may be in a pack, or in another repository.
  if (!file) return false;
  const object = await promisify(inflate)(file, { maxOutputLength: MAX_OBJECT_BYTES }).catch((error) => {
    if (error.code.startsWith("Z_")) return null;
    throw error;
  });
  if (!object || hash(id.length === 40 ? "sha1" : "sha256", object) !== id) return true;
  for (const list of listsIn(object.toString("latin1"), id.length / 2))
    if (await isObjectDamaged(repository, list)) return true;
  return false;
}

/** A list of files has for each its mode, its name and the bytes of its id. Folders have the mode 40000. */
function listsIn(object: string, idBytes: number): string[] {
  const ofCommit = /^commit \d+\0tree (\w+)/.exec(object)?.[1];
  if (ofCommit) return [ofCommit];
  const entries = object
    .slice(object.indexOf("\0") + 1)
    .matchAll(new RegExp(`(\\d+) [^\\0]+\\0(.{${idBytes}})`, "gsy"));
  return [...entries].flatMap(([, mode, id = ""]) =>
    mode === "40000" ? Buffer.from(id, "latin1").toString("hex") : [],
  );
}
