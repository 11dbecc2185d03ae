// Makes a final answer name the files that its turn really read.
import { existsSync } from "node:fs";
import { join, relative } from "node:path";
import type { EvidenceResource } from "../../../shared/agent/evidence-snapshot.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { isInside, LONGEST_PATH, pathIdentity } from "../../core/path-identity.ts";
import { filesNamedLike } from "./evidence-records.ts";

export interface GroundedContent {
  content: string;
  blocks: MessageBlock[];
}

const resourceMarker = /\[resource:([a-z]\w+)\]/gi;
/** Behind these characters a slash continues a relative path, a pattern or a closing tag. */
const pathRoot = String.raw`(?<![\p{L}\p{N}_.~<*\])}/\\-])(?:[A-Za-z]:[\\/]|/)`;
/** Chinese prose follows a file's extension without a space, and a line number is no part of the path. */
const pathRest = String.raw`(?:(?!(?<=\.\w{1,8})\p{sc=Han}|#L\d)[^\s\x60"'<>|*:\[\]{}，。；：！？、（）【】《》“”‘’])*`;
const trailingPunctuation = /[),.;:!?]+$/;
const fencedOrInlineCode =
  /^(?:[ \t>]|[-*+] |\d+[.)] )*(`{3,}(?!.*`)|~{3,})[\s\S]*?(?:^[ \t>]*\1[`~]*\s*?$|(?![\s\S]))|`[^`\n]+`/gm;
const mereInlinePath = /^`(?:[A-Za-z]:)?[\\/]/;
const mostWordsInName = 8;

interface Turn {
  workspacePath: string;
  read: readonly EvidenceResource[];
  /** All files that the turn has met. */
  known: readonly EvidenceResource[];
  /** The prompt and the commands that were run. */
  texts: readonly string[];
}

export function groundFinalContent(content: string, turn: Turn): GroundedContent {
  const { read, workspacePath } = turn;
  if (read.length === 0) return { content, blocks: [] };
  const unmarked = content.replace(
    resourceMarker,
    (_, id: string) =>
      read.find((resource) => resource.id === id.toLowerCase())?.displayValue ?? "[unverified resource removed]",
  );
  const isInCode = codeFinder(unmarked);
  const text = unmarked.replace(pathCandidates(workspacePath), (candidate: string, offset: number) => {
    const isOther =
      candidate.length > LONGEST_PATH || isInCode(offset) || isUrlPathCandidate(unmarked, offset, candidate);
    if (isOther || beginsLongerPath(unmarked, offset, candidate)) return candidate;
    const path = candidate.replace(trailingPunctuation, "");
    return groundPath(path, turn) + candidate.slice(path.length);
  });
  const files = read.map(
    ({ displayValue }): MessageBlock => ({
      kind: "file",
      path: displayValue,
      label: "Actually read",
      added: null,
      removed: null,
    }),
  );
  return { content: text, blocks: [{ kind: "markdown", text }, ...files] };
}

/** Code is copied as it stands, and its paths are often a site's or a container's: "/styles.css" is no file of this disk. */
function codeFinder(content: string): (offset: number) => boolean {
  const pieces = [...content.matchAll(fencedOrInlineCode)].filter(([code]) => !mereInlinePath.test(code));
  return (offset) => pieces.some(({ 0: code, index }) => offset > index && offset < index + code.length);
}

/** True when the candidate at `offset` is the rest of a web address. */
export function isUrlPathCandidate(content: string, offset: number, candidate: string): boolean {
  const before = content.slice(Math.max(0, offset - LONGEST_PATH), offset);
  const word = before.split(/\s/).at(-1) + candidate;
  return /(?:^|[^a-z0-9+.-])[a-z][a-z0-9+.-]*:\/\/\S+$/i.test(word);
}

/** The workspace's own path is recognised wherever it stands, and whatever characters it contains. */
function pathCandidates(workspacePath: string): RegExp {
  const workspace = workspacePath.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
  const root = workspace ? String.raw`(?:(?<![\w.~/\\-])${workspace}|${pathRoot})` : pathRoot;
  return new RegExp(root + pathRest, "gu");
}

/** A name with spaces ends its candidate early; taken for a missing file, the true path would be torn apart. */
function beginsLongerPath(content: string, offset: number, candidate: string): boolean {
  const nextWord = new RegExp(`[ '（）]${pathRest}`, "uy");
  nextWord.lastIndex = offset + candidate.length;
  for (let words = 0; words < mostWordsInName && nextWord.test(content); words += 1) {
    if (existsSync(content.slice(offset, nextWord.lastIndex).replace(trailingPunctuation, ""))) return true;
  }
  return false;
}

function groundPath(path: string, turn: Turn): string {
  const { read, workspacePath } = turn;
  // Models also write the project's own paths as if the project were the whole disk.
  const places = workspacePath ? [path, join(workspacePath, path)] : [path];
  const place = places.find((one) => existsSync(one));
  if (place) {
    const key = pathIdentity(place);
    return read.find(({ identity }) => identity.canonicalKey === key)?.displayValue ?? path;
  }
  if (isNamed(path, turn)) return path;
  const [namesake, another] = filesNamedLike(read, path);
  if (another) return "See the actually read files below.";
  if (namesake) return namesake.displayValue;
  return workspacePath && isInside(path, workspacePath) ? "[unverified path removed]" : path;
}

/** A deleted or moved file is missing as well, and so is one that the user asked about in vain: no namesake stands for it. */
function isNamed(path: string, { workspacePath, known, texts }: Turn): boolean {
  const key = pathIdentity(path);
  if (known.some(({ identity }) => identity.canonicalKey === key)) return true;
  // A command may name the folder and the file apart.
  const isOwn = workspacePath !== "" && isInside(path, workspacePath);
  const parts = (isOwn ? relative(workspacePath, path) : path).split(/[\\/]/);
  return texts.some((text) => parts.every((part) => text.includes(part)));
}
