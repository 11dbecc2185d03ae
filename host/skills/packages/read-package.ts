/*
 * Turns a draft, an archive, a folder or a curated package into one validated SkillPackage in
 * memory. The source's files are first collected within the limits of PackageContent. Then the
 * header and the descriptor are parsed, the files are hashed into an identity, and the rule for
 * scripts is applied. A failure at any step rejects, so callers never get a partly checked
 * package.
 */
import { installNotice } from "../../../shared/skills/install-notices.ts";
import {
  isSamePackage,
  type SkillPackageFile,
  type SkillPackageIdentity,
  type SkillRuntimeRequirement,
} from "../../../shared/skills/skill-package.ts";
import { withoutByteOrderMark } from "../../core/front-matter.ts";
import { readFolderSource } from "./folder-source.ts";
import {
  DESCRIPTOR_FILE,
  MARKDOWN_FILE,
  PackageContent,
  SKILL_LIMITS,
  skillDigest,
  skillSha256,
} from "./package-content.ts";
import { descriptor, parseSkillHeader } from "./skill-header.ts";
import { readZipSource } from "./zip-source.ts";

/** A package that ships with the application. Its files must give exactly this identity. */
export interface CuratedSkillPackage {
  identity: SkillPackageIdentity;
  root: string;
}

export type SkillPackageSource =
  | { kind: "draft"; markdown: string }
  | { kind: "zip" | "directory"; path: string }
  | ({ kind: "curated" } & CuratedSkillPackage);

export interface SkillPackage {
  /**
   * readSkillPackage gives the slug and the name the same value, the name in the header.
   */
  slug: string;
  name: string;
  description: string;
  markdown: string;
  identity: SkillPackageIdentity;
  /** Sorted by the UTF-8 bytes of their paths. */
  files: SkillPackageFile[];
  /**
   * Has the same paths as `files`, with the contents that their hashes were made from.
   */
  bytes: ReadonlyMap<string, Buffer>;
  runtimeRequirements: SkillRuntimeRequirement[];
  warnings: string[];
}

/** Reads a package into memory and validates it. Nothing in it is run. */
export async function readSkillPackage(source: SkillPackageSource): Promise<SkillPackage> {
  const bytes = await readContent(source);
  // The lookup is exact: neither "skill.md" nor "docs/SKILL.md" counts.
  const instructions = bytes.get(MARKDOWN_FILE);
  if (!instructions) throw new Error("SKILL_MARKDOWN_MISSING");
  if (instructions.length > SKILL_LIMITS.markdown) throw new Error("SKILL_MARKDOWN_LIMIT");
  const markdown = withoutByteOrderMark(instructions.toString());
  const { name, description } = parseSkillHeader(markdown);
  const { packageId, version, runtimeRequirements } = descriptor(bytes.get(DESCRIPTOR_FILE), name);

  // The digest covers this JSON text, so the order of the keys and of the files is part of the
  // identity. Changing either would give every package a new digest. Sorting makes the order in
  // which the source listed its files irrelevant.
  const files = [...bytes]
    .map(([path, content]) => ({ path, bytes: content.length, sha256: skillSha256(content) }))
    .sort((left, right) => Buffer.from(left.path).compare(Buffer.from(right.path)));
  const identity = { packageId, version, digest: skillDigest(JSON.stringify(files)) };
  if (source.kind === "curated" && !isSamePackage(identity, source.identity)) {
    throw new Error("SKILL_CURATED_IDENTITY_MISMATCH");
  }

  // Matches "Scripts/run.py" and a file named just "scripts", but not "scripts.md" or
  // "docs/scripts/run.py".
  const hasScripts = files.some(({ path }) => /^scripts(?:\/|$)/i.test(path));
  if (hasScripts && runtimeRequirements.length === 0) throw new Error("SKILL_RUNTIME_DECLARATION_REQUIRED");
  const warnings = hasScripts ? [installNotice("scripts")] : [];
  return { slug: name, name, description, markdown, identity, files, bytes, runtimeRequirements, warnings };
}

async function readContent(source: SkillPackageSource): Promise<Map<string, Buffer>> {
  const content = new PackageContent();
  // The path is a constant, so it needs no register call; add still applies the size limit.
  if (source.kind === "draft") await content.add(MARKDOWN_FILE, () => Buffer.from(source.markdown));
  else if (source.kind === "curated") await readFolderSource(source.root, content);
  else await (source.kind === "zip" ? readZipSource : readFolderSource)(source.path, content);
  return content.bytes;
}
