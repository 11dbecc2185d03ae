// Finds the files and folders that the user can mention with "@". The walk yields at every folder, so that answers
// keep streaming while it runs.
import type { Dirent } from "node:fs";
import { opendir, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, win32 } from "node:path";
import type { MentionCandidate } from "../../../shared/context/mention-candidate.ts";
import { isInside } from "../../core/path-identity.ts";
import { programThread } from "../../core/programs/program-thread.ts";
import { skippedFolders } from "./skipped-folders.ts";

interface Walk {
  needle: string;
  /** By path, so that a root inside another one offers nothing twice. */
  found: Map<string, MentionCandidate>;
  most: number;
  signal: AbortSignal | undefined;
  isSkipped(folderName: string): boolean;
}

interface RankedEntry {
  entry: Dirent;
  name: string;
  rank: number;
}

const deepestLevel = 3;
const entriesPerFolder = 120;
const mostCollected = 40;
const mostNameMatches = 24;
const projectSearchMs = 5_000;
const mostListedText = 100_000;
const separator = /[\\/]+/;
const windowsRoot = /^[A-Za-z]:\\/;
const collator = new Intl.Collator();

/** An aborted search returns what it has found so far. */
export async function searchFilesystemMentions(
  query: string,
  workspacePath: string | null,
  signal?: AbortSignal,
): Promise<MentionCandidate[]> {
  const text = typedText(query);
  const { baseDir, needle } = await deriveMentionSearchBase(query, workspacePath);
  const isBrowsing = separator.test(text);
  const found: Walk["found"] = new Map();
  // The walk ends after a few levels; what lies deeper in the project is listed by ripgrep.
  if (workspacePath && needle)
    for (const file of await findProjectFiles(workspacePath, text, signal)) found.set(file.path, file);
  const listed = found.size;
  for (const root of isBrowsing ? [baseDir] : mentionSearchRoots(workspacePath)) {
    // Outside the workspace, hidden folders belong to other programs.
    const skipsHidden = !isBrowsing && root !== workspacePath;
    const isSkipped = (name: string) => skippedFolders.has(name) || (skipsHidden && name.startsWith("."));
    await collectMentionCandidates(root, { needle, found, most: listed + mostCollected, signal, isSkipped }, 0);
  }
  const candidates = needle ? bestFirst(found.values(), needle, workspacePath) : [...found.values()];
  return candidates.slice(0, isBrowsing ? mostCollected : mostNameMatches);
}

const typedText = (query: string): string =>
  query
    .trim()
    .replace(/^@/, "")
    .replace(/^["']|["']$/g, "");

export async function deriveMentionSearchBase(
  query: string,
  workspacePath: string | null,
): Promise<{ baseDir: string; needle: string }> {
  const workspace = workspacePath || process.cwd();
  const text = typedText(query);
  if (windowsRoot.test(text)) {
    const path = text.replace(/[\\/]+/g, "\\");
    const isFolder = path.endsWith("\\") || (await stat(path).catch(() => null))?.isDirectory();
    // A drive keeps its backslash: without it the name means the current folder on that drive.
    if (isFolder) return { baseDir: path.replace(/(?<!:)\\$/, ""), needle: "" };
    return { baseDir: win32.dirname(path), needle: win32.basename(path).toLowerCase() };
  }
  if (!separator.test(text)) return { baseDir: workspace, needle: text.toLowerCase() };
  const path = isAbsolute(text) ? text : join(workspace, ...text.split(separator));
  if (/[\\/]$/.test(text)) return { baseDir: join(path, "."), needle: "" };
  return { baseDir: dirname(path), needle: basename(path).toLowerCase() };
}

/** The project's files whose name, or the end of whose path, holds what was typed. */
async function findProjectFiles(
  workspacePath: string,
  text: string,
  signal: AbortSignal | undefined,
): Promise<MentionCandidate[]> {
  const parts = text.split(separator).map((part) => part.replace(/[[\]{}*?]/g, "[$&]"));
  const name = parts.pop();
  const folders = parts.map((part) => `*${part}*/`).join("");
  const unwanted = Array.from(skippedFolders, (folder) => ["--glob", `!${folder}`]).flat();
  const options = { cwd: workspacePath, timeoutMs: projectSearchMs, outputLimit: mostListedText, signal };
  // A long list is cut anywhere, so the names that begin with what was typed have one of their own.
  const lists = [`${name}*`, `*${name}*`].map(async (wanted) => {
    const args = ["--no-config", "--files", "--hidden", "--iglob", `**/${folders}${wanted}`, ...unwanted];
    // The next key ends the search.
    const { stdout } = await programThread.runProgram("rg", args, options).catch(() => ({ stdout: "" }));
    // What follows the last line break is nothing, or a path that was cut off.
    return stdout.slice(0, mostListedText).split(/\r?\n/).slice(0, -1);
  });
  return (await Promise.all(lists)).flat().map((file) => {
    const path = join(workspacePath, file);
    return { path, label: basename(path), detail: dirname(path), kind: "file" };
  });
}

/** The project first; there the whole name, with or without its ending, then names that begin so, and the nearest first. */
function bestFirst(candidates: Iterable<MentionCandidate>, needle: string, workspacePath: string | null) {
  const ranked = Array.from(candidates, (candidate) => {
    const { label, kind, path } = candidate;
    const name = label.toLowerCase();
    const closeness = name === needle || name.startsWith(`${needle}.`) ? 0 : name.startsWith(needle) ? 1 : 2;
    const place = workspacePath && isInside(path, workspacePath) ? 0 : 3;
    const depth = Math.min(path.split(separator).length, 99);
    return { candidate, rank: (place + closeness) * 200 + (kind === "directory" ? 0 : 100) + depth };
  });
  ranked.sort((left, right) => left.rank - right.rank || collator.compare(left.candidate.path, right.candidate.path));
  return ranked.map(({ candidate }) => candidate);
}

export function mentionSearchRoots(workspacePath: string | null): string[] {
  const application = join(process.cwd(), "corvanta");
  const profile = process.env.USERPROFILE || process.env.HOME;
  const personal = profile
    ? [...["Downloads", "Desktop", "Documents"].map((name) => join(profile, name)), profile]
    : [];
  return [...new Set([workspacePath ?? "", application, join(application, "app-repo"), ...personal])].filter(Boolean);
}

async function collectMentionCandidates(folder: string, walk: Walk, depth: number): Promise<void> {
  const isOver = () => walk.found.size >= walk.most || walk.signal?.aborted;
  if (depth > deepestLevel || isOver()) return;
  const entries = await bestEntries(folder, walk);
  const unseen = entries.filter(({ entry }) => !walk.found.has(join(folder, entry.name)));
  for (const { entry, name } of unseen) {
    if (isOver()) return;
    const path = join(folder, entry.name);
    const kind = entry.isDirectory() ? "directory" : "file";
    if (name.includes(walk.needle)) walk.found.set(path, { path, label: entry.name, detail: folder, kind });
  }
  for (const { entry } of unseen) {
    if (entry.isDirectory() && !walk.isSkipped(entry.name)) {
      await collectMentionCandidates(join(folder, entry.name), walk, depth + 1);
    }
  }
}

/** Keeps only the best entries while it reads, so that a huge folder is never sorted in one go. */
async function bestEntries(folder: string, { needle, signal }: Walk): Promise<RankedEntry[]> {
  const best: RankedEntry[] = [];
  try {
    for await (const entry of await opendir(folder, { bufferSize: 512 })) {
      if (signal?.aborted) break;
      const name = entry.name.toLowerCase();
      const isFolder = entry.isDirectory();
      if (!isFolder && !name.includes(needle)) continue;
      const closeness = name === needle ? 0 : name.startsWith(needle) ? 1 : 2;
      best.push({ entry, name, rank: (isFolder ? 0 : 3) + closeness });
      if (best.length > 4 * entriesPerFolder) best.sort(byRankAndName).length = entriesPerFolder;
    }
  } catch {
    // A folder that is missing or can't be read ends only its own walk.
  }
  return best.sort(byRankAndName).slice(0, entriesPerFolder);
}

function byRankAndName(left: RankedEntry, right: RankedEntry): number {
  return left.rank - right.rank || collator.compare(left.name, right.name);
}
