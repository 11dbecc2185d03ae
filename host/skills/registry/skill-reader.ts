// What the model sees of a skill's package. Every misuse is answered with what to do instead.

import { readdirSync, readFileSync, statSync } from "node:fs";
import { dirname, isAbsolute, join } from "node:path";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { estimateTokenCount } from "../../context/history/token-estimates.ts";
import { withoutByteOrderMark } from "../../core/front-matter.ts";
import { realPathOf } from "../../core/path-identity.ts";
import type { ProjectFileReader } from "../../permissions/security/project-files.ts";
import { isFileManagerFile, MARKDOWN_FILE } from "../packages/package-content.ts";
import { segmentsBelow } from "../packages/package-paths.ts";

/**
 * Counted in estimated tokens, for the lines of one answer without its header.
 */
const PAGE_TOKENS = 6000;
/**
 * A file of exactly this size is still read; one byte more is refused.
 */
const MAX_RESOURCE_BYTES = 1024 * 1024;
const BINARY_PROBE_BYTES = 8192;
/**
 * Also bounds the search for suggestions, so a file listed beyond it is never suggested.
 */
const MAX_LISTED_ENTRIES = 200;
const MAX_SUGGESTIONS = 3;

export type SkillReadResult = { ok: true; content: string } | { ok: false; error: string };

const success = (...lines: string[]): SkillReadResult => ({ ok: true, content: lines.join("\n") });
const failure = (error: string): SkillReadResult => ({ ok: false, error });

/** `readProjectFile` is for a skill that came with a project; the user has installed the others. */
export function readSkillResource(
  { id, skillMarkdown, sourcePath }: Pick<SkillRegistryEntry, "id" | "skillMarkdown" | "sourcePath">,
  requestedPath?: string | null,
  offset = 1,
  readProjectFile?: ProjectFileReader,
): SkillReadResult {
  // Null, an empty string and blanks all mean SKILL.md, which is why this uses `||` and not `??`.
  const path = requestedPath?.trim().replaceAll("\\", "/") || MARKDOWN_FILE;
  const header = [`skill: ${id}`, `path: ${path}`];
  // Answered from the registry's text without touching the disk, so it must come before the checks
  // that need a source path.
  if (path === MARKDOWN_FILE || path === `./${MARKDOWN_FILE}`) return page(header, skillMarkdown ?? "", offset);
  if (!sourcePath) return failure(`${id} is a built-in skill; it has no package files beyond SKILL.md.`);
  // Joining would quietly turn `/etc/hosts` into a path below the package and end in a misleading
  // "does not exist".
  if (isAbsolute(path)) return failure("Use a path relative to the skill package, e.g. references/guide.md.");

  // Both paths are resolved through links before they are compared, so a link inside the package
  // can't lead out of it unnoticed.
  const root = realPathOf(dirname(sourcePath));
  const target = root && realPathOf(join(root, path));
  if (!root || !target)
    return failure(`file_not_found: ${path} does not exist in the ${id} package.${hint(root, path)}`);
  // The root itself gives an empty list, which is truthy, so the path "." passes and is listed.
  const segments = segmentsBelow(root, target);
  if (!segments) return failure("The path resolves outside the skill package.");

  const facts = statSync(target);
  if (facts.isDirectory())
    return success(...header, "files:", ...listPackage(root, target).map((entry) => `- ${entry}`));
  if (!facts.isFile()) return failure(`${path} is not a regular file.`);
  // Checked before reading, so that an oversized file is never loaded.
  if (facts.size > MAX_RESOURCE_BYTES) {
    return failure(`${path} is ${facts.size} bytes, above the 1 MB skill resource limit.`);
  }
  const bytes = readProjectFile ? readProjectFile(target, MAX_RESOURCE_BYTES).bytes : readFileSync(target);
  // Only a missing buffer counts as refused. An empty file gives an empty buffer, which is truthy
  // and is paged as one empty line.
  if (!bytes) return failure(`${path} can't be read without the user's approval. Use read_file with ${target}.`);
  // A zero byte near the start marks the file as binary; one further on goes unnoticed.
  if (bytes.subarray(0, BINARY_PROBE_BYTES).includes(0)) {
    return success(
      ...header,
      `binary file, ${facts.size} bytes. Use it by its path (${target}); it cannot be read as text.`,
    );
  }
  // For `references/guide.md` this is `references`; for a file at the root it is empty and no note
  // is added. The parts come from the resolved path, so a link reports its target's folder.
  const folder = segments.slice(0, -1).join("/");
  if (folder)
    header.push(`relative links in this file resolve under ${folder}/ (call skills_read with ${folder}/<link>)`);
  return page(header, bytes.toString(), offset);
}

function hint(root: string | null, path: string): string {
  // The slash makes `guide.md` match `references/guide.md` but not `references/myguide.md`.
  const matches = (root ? listPackage(root, root) : []).filter((entry) => entry.endsWith(`/${path}`));
  if (matches.length === 0) return ' Call skills_read with path "." to list its files.';
  const candidates = matches.slice(0, MAX_SUGGESTIONS).map((entry) => `"${entry}"`);
  return ` Paths are relative to the package root; did you mean ${candidates.join(" or ")}?`;
}

/** As many lines from `offset` on as the budget allows, and at least one. */
function page(header: string[], text: string, offset: number): SkillReadResult {
  const lines = withoutByteOrderMark(text).split(/\r?\n/);
  // Lines count from 1, so 0 and negative offsets start at the first line.
  const first = Math.max(1, Math.floor(offset));
  if (first > lines.length) return failure(`offset ${first} is past the end of the file (${lines.length} lines).`);

  const taken: string[] = [];
  let tokens = 0;
  for (const line of lines.slice(first - 1)) {
    // The extra one per line makes a long run of empty lines use up the budget too.
    tokens += estimateTokenCount(line) + 1;
    // The first line is taken whatever its size. Otherwise the answer would name the same offset
    // again and the reader would never get on.
    if (tokens > PAGE_TOKENS && taken.length > 0) break;
    taken.push(line);
  }
  // Starting at 1 with one line taken gives 1, so the next call is told offset 2.
  const last = first + taken.length - 1;
  const more =
    last < lines.length ? ["", `[More lines remain. Call skills_read with offset=${last + 1} to continue.]`] : [];
  return success(...header, `lines ${first}-${last} of ${lines.length}`, "", ...taken, ...more);
}

/** Paths from the root on; folders end in "/", links are left out. */
function listPackage(root: string, directory: string): string[] {
  const listed: string[] = [];
  function walk(segments: string[]): void {
    for (const entry of readdirSync(join(root, ...segments), { withFileTypes: true })) {
      // One pass adds at most one entry before this is checked again, so the equality can't be
      // skipped. A full list ends every level of the walk.
      if (listed.length === MAX_LISTED_ENTRIES) return;
      const path = [...segments, entry.name];
      if (entry.isFile() && !isFileManagerFile(entry.name)) listed.push(path.join("/"));
      // These entries describe a link itself, not its target, so linked folders aren't entered and
      // the walk can't run in circles.
      if (!entry.isDirectory()) continue;
      listed.push(`${path.join("/")}/`);
      walk(path);
    }
  }
  walk(segmentsBelow(root, directory) ?? []);
  return listed;
}
