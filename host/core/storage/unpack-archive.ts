// A matching digest proves who made an archive, not that its paths are safe to write.
import { existsSync } from "node:fs";
import { mkdir, readdir, readlink, realpath } from "node:fs/promises";
import { isAbsolute, posix, resolve, sep } from "node:path";
import type { ReadEntry } from "tar";

/** The reader unpacks each piece in one step, during which the host stands still. Its own pieces have 16 MB. */
const READ_BYTES = 64 * 1024;

export interface UnpackOptions {
  /** Begins each refusal: "Video runtime" gives "Video runtime archive contains an unsafe path: …". */
  name: string;
  /** The folder at the archive's top in which everything has to lie, if its format has one. */
  topFolder?: string;
  /** The most that the files may hold together. */
  maxBytes?: number;
}

/** Returns true if the segment names one entry of its folder, also after percent-decoding. */
export function isPlainSegment(segment: string): boolean {
  try {
    return !/^\.{0,2}$|[/\\]/.test(decodeURIComponent(segment));
  } catch {
    return false;
  }
}

/** Unpacks a tar.gz, all of whose entries are checked first. What a failure leaves behind is the caller's to remove. */
export async function unpackTarGz(file: string, destination: string, options: UnpackOptions): Promise<void> {
  const { list, extract } = await import("tar");
  const problemOf = createEntryCheck(options);
  let problem: string | undefined;
  await list({
    file,
    gzip: true,
    strict: true,
    maxReadSize: READ_BYTES,
    onReadEntry(entry) {
      problem ??= problemOf(entry);
    },
  });
  if (problem) throw new Error(problem);

  await mkdir(destination, { recursive: true });
  await extract({
    file,
    cwd: destination,
    gzip: true,
    strict: true,
    maxReadSize: READ_BYTES,
    preserveOwner: false,
    filter(path) {
      if (!isSafePath(path, options)) problem ??= refusals(options).unsafePath(path);
      return problem === undefined;
    },
  });
  if (problem) throw new Error(problem);
  await verifyLinks(destination, options);
}

const refusals = ({ name, topFolder = "folder" }: UnpackOptions) => ({
  unsafePath: (path: string) => `${name} archive contains an unsafe path: ${path}`,
  tooLarge: `${name} archive is too large when unpacked.`,
  hardLink: `${name} archive contains an unsupported hard link.`,
  absoluteLink: `${name} archive contains an absolute symbolic link.`,
  escapingLink: `${name} archive symbolic link escapes its ${topFolder}.`,
  outsideLink: `${name} archive symbolic link resolves outside its ${topFolder}.`,
  escaped: `${name} extraction escaped its staging directory.`,
});

function isSafePath(path: string, { topFolder }: UnpackOptions): boolean {
  if (path.includes("\0") || isAbsolute(path)) return false;
  const segments = path.split("/").filter(Boolean);
  // An archive of a folder's content begins each path with "./".
  const isAtTop = segments[0] === (topFolder ?? ".");
  return (isAtTop || topFolder === undefined) && segments.slice(isAtTop ? 1 : 0).every(isPlainSegment);
}

function createEntryCheck(options: UnpackOptions): (entry: ReadEntry) => string | undefined {
  const refusal = refusals(options);
  let bytesLeft = options.maxBytes ?? Number.POSITIVE_INFINITY;
  return ({ path, type, linkpath, size }) => {
    bytesLeft -= size;
    if (bytesLeft < 0) return refusal.tooLarge;
    if (!isSafePath(path, options)) return refusal.unsafePath(path);
    if (type === "Link") return refusal.hardLink;
    if (type !== "SymbolicLink") return undefined;
    if (!linkpath || linkpath.startsWith("/")) return refusal.absoluteLink;
    return isSafePath(posix.join(posix.dirname(path), linkpath), options) ? undefined : refusal.escapingLink;
  };
}

const climbsBehindName = (target: string) =>
  target
    .replace(/^(\.\.?[/\\]+)*/, "")
    .split(/[/\\]/)
    .includes("..");

/** Links that each look harmless can still lead outside through one another, which only the written tree shows. */
async function verifyLinks(destination: string, options: UnpackOptions): Promise<void> {
  const refusal = refusals(options);
  const root = await realpath(destination);
  const isInside = (path: string) => path === root || path.startsWith(root + sep);

  async function verifyLink(folder: string, link: string): Promise<void> {
    const target = await readlink(link);
    if (isAbsolute(target)) throw new Error(refusal.absoluteLink);
    if (!isInside(resolve(folder, target))) throw new Error(refusal.escapingLink);
    // A link to nothing can't be followed, and a ".." behind a name may climb out of wherever that name leads.
    const staysInside = existsSync(link) ? isInside(await realpath(link)) : !climbsBehindName(target);
    if (!staysInside) throw new Error(refusal.outsideLink);
  }

  async function verifyFolder(folder: string): Promise<void> {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = resolve(folder, entry.name);
      if (!isInside(path)) throw new Error(refusal.escaped);
      if (entry.isSymbolicLink()) await verifyLink(folder, path);
      else if (entry.isDirectory()) await verifyFolder(path);
    }
  }
  await verifyFolder(root);
}
