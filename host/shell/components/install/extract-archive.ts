// A matching digest proves who made an archive, not that its paths are safe to write.
import { existsSync } from "node:fs";
import { lstat, mkdir, readdir, readlink, realpath } from "node:fs/promises";
import { isAbsolute, join, posix, resolve, sep } from "node:path";
import type { ReadEntry } from "tar";
import { isPlainSegment } from "../catalog/relative-paths.ts";

const unsafePath = (path: string) => `Component resource archive contains an unsafe path: ${path}`;
const absoluteLink = "Component resource archive contains an absolute symbolic link.";
const escapingLink = "Component resource archive symbolic link escapes its payload.";

export function isSafeComponentArchivePath(path: string): boolean {
  const segments = path.split("/").filter(Boolean);
  return !path.includes("\0") && !isAbsolute(path) && segments[0] === "payload" && segments.every(isPlainSegment);
}

function problemOf({ path, type, linkpath }: ReadEntry): string | undefined {
  if (!isSafeComponentArchivePath(path)) return unsafePath(path);
  if (type === "Link") return "Component resource archive contains an unsupported hard link.";
  if (type !== "SymbolicLink") return undefined;
  if (!linkpath || linkpath.startsWith("/")) return absoluteLink;
  return isSafeComponentArchivePath(posix.join(posix.dirname(path), linkpath)) ? undefined : escapingLink;
}

export async function validateComponentArchive(file: string): Promise<void> {
  const { list } = await import("tar");
  let problem: string | undefined;
  await list({
    file,
    gzip: true,
    strict: true,
    onReadEntry(entry) {
      problem ??= problemOf(entry);
    },
  });
  if (problem) throw new Error(problem);
}

/** What a refusal leaves in the destination is the caller's to remove. */
export async function extractComponentTarGzArchive(file: string, destination: string, id: string): Promise<void> {
  await validateComponentArchive(file);
  await mkdir(destination, { recursive: true });
  const { extract } = await import("tar");
  let problem: string | undefined;
  await extract({
    file,
    cwd: destination,
    gzip: true,
    strict: true,
    preserveOwner: false,
    filter(path) {
      if (!isSafeComponentArchivePath(path)) problem ??= unsafePath(path);
      return problem === undefined;
    },
  });
  if (problem) throw new Error(problem);
  const payload = await lstat(join(destination, "payload")).catch(() => undefined);
  if (!payload?.isDirectory())
    throw new Error(`Component resource ${id} archive does not contain a payload directory.`);
  await verifyExtractedLinks(destination);
}

const climbsBehindName = (target: string) =>
  target
    .replace(/^(\.\.?[/\\]+)*/, "")
    .split(/[/\\]/)
    .includes("..");

/** Links that each look harmless can still lead outside through one another, which only the written tree shows. */
export async function verifyExtractedLinks(staging: string): Promise<void> {
  const root = await realpath(staging);
  const isInside = (path: string) => path === root || path.startsWith(root + sep);

  async function verifyLink(folder: string, link: string): Promise<void> {
    const target = await readlink(link);
    if (isAbsolute(target)) throw new Error(absoluteLink);
    if (!isInside(resolve(folder, target))) throw new Error(escapingLink);
    // A link to nothing can't be followed, and a ".." behind a name may climb out of wherever that name leads.
    const staysInside = existsSync(link) ? isInside(await realpath(link)) : !climbsBehindName(target);
    if (!staysInside) {
      throw new Error("Component resource archive symbolic link resolves outside its payload.");
    }
  }

  async function verifyFolder(folder: string): Promise<void> {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = resolve(folder, entry.name);
      if (!isInside(path)) throw new Error("Component resource extraction escaped its staging directory.");
      if (entry.isSymbolicLink()) await verifyLink(folder, path);
      else if (entry.isDirectory()) await verifyFolder(path);
    }
  }
  await verifyFolder(root);
}
