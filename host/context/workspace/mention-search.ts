// Finds the files and folders that the user can mention with "@". The walk yields at every folder, so that answers
// keep streaming while it runs.
import type { Dirent } from "node:fs";
import { opendir, stat } from "node:fs/promises";
import { basename, dirname, join, win32 } from "node:path";
import type { MentionCandidate } from "../../../shared/context/mention-candidate.ts";
import { skippedFolders } from "./skipped-folders.ts";

interface Walk {
  needle: string;
  /** By path, so that a root inside another one offers nothing twice. */
  found: Map<string, MentionCandidate>;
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
const windowsRoot = /^[A-Za-z]:\\/;
const collator = new Intl.Collator();

/** An aborted search returns what it has found so far. */
export async function searchFilesystemMentions(
  query: string,
  workspacePath: string | null,
  signal?: AbortSignal,
): Promise<MentionCandidate[]> {
  const { baseDir, needle } = await deriveMentionSearchBase(query, workspacePath);
  const found: Walk["found"] = new Map();
  const isBrowsing = query.includes("\\");
  for (const root of isBrowsing ? [baseDir] : mentionSearchRoots(workspacePath)) {
    // Outside the workspace, hidden folders belong to other programs.
    const skipsHidden = !isBrowsing && root !== workspacePath;
    const isSkipped = (name: string) => skippedFolders.has(name) || (skipsHidden && name.startsWith("."));
    await collectMentionCandidates(root, { needle, found, signal, isSkipped }, 0);
  }
  return [...found.values()].slice(0, isBrowsing ? mostCollected : mostNameMatches);
}

export async function deriveMentionSearchBase(
  query: string,
  workspacePath: string | null,
): Promise<{ baseDir: string; needle: string }> {
  const workspace = workspacePath || process.cwd();
  const text = query
    .trim()
    .replace(/^@/, "")
    .replace(/^["']|["']$/g, "");
  if (windowsRoot.test(text)) {
    const path = text.replace(/[\\/]+/g, "\\");
    const isFolder = path.endsWith("\\") || (await stat(path).catch(() => null))?.isDirectory();
    // A drive keeps its backslash: without it the name means the current folder on that drive.
    if (isFolder) return { baseDir: path.replace(/(?<!:)\\$/, ""), needle: "" };
    return { baseDir: win32.dirname(path), needle: win32.basename(path).toLowerCase() };
  }
  if (!/[\\/]/.test(text)) return { baseDir: workspace, needle: text.toLowerCase() };
  const path = join(workspace, ...text.split(/[\\/]+/));
  return { baseDir: dirname(path), needle: basename(path).toLowerCase() };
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
  const isOver = () => walk.found.size >= mostCollected || walk.signal?.aborted;
  if (depth > deepestLevel || isOver()) return;
  for (const { entry, name } of await bestEntries(folder, walk)) {
    const path = join(folder, entry.name);
    if (isOver()) return;
    if (walk.found.has(path)) continue;
    const kind = entry.isDirectory() ? "directory" : "file";
    if (name.includes(walk.needle)) walk.found.set(path, { path, label: entry.name, detail: folder, kind });
    if (kind === "directory" && !walk.isSkipped(entry.name)) await collectMentionCandidates(path, walk, depth + 1);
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
