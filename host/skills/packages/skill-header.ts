// The two files of a package that the host interprets.
import { hasExactKeys, isNonBlank, isRecord } from "../../../shared/rules.ts";
import {
  isSkillRuntimeRequirements,
  isSkillSlug,
  SkillPackageIdentity,
  type SkillRuntimeRequirement,
} from "../../../shared/skills/skill-package.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import {
  type FrontMatterDocument,
  opensWithFrontMatter,
  readFrontMatter,
  withoutByteOrderMark,
} from "../../core/front-matter.ts";
import { SKILL_LIMITS } from "./package-content.ts";

const MAX_DESCRIPTION_LENGTH = 4096;
/**
 * The digest is left out because it is computed from the files, never declared.
 */
const DeclaredIdentity = SkillPackageIdentity.omit({ digest: true });

export function parseSkillHeader(markdown: string): { name: string; description: string } {
  // Counts bytes, not characters: a text with many non-ASCII letters can be over the limit though
  // its length is not.
  if (Buffer.byteLength(markdown) > SKILL_LIMITS.markdown) throw new Error("SKILL_MARKDOWN_LIMIT");
  if (!opensWithFrontMatter(markdown)) throw new Error("SKILL_YAML_FRONTMATTER_REQUIRED");
  const { data, body } = readHeader(markdown);
  const { name, description } = data;
  if (!isSkillSlug(name)) throw new Error("SKILL_INVALID_NAME");
  // The length is measured before trimming, so blanks around the description count towards the
  // 4096. A header without any instructions below it is refused too.
  if (!isNonBlank(description) || description.length > MAX_DESCRIPTION_LENGTH || !isNonBlank(body)) {
    throw new Error("SKILL_INVALID_MARKDOWN");
  }
  return { name, description: description.trim() };
}

function readHeader(markdown: string): FrontMatterDocument {
  try {
    return readFrontMatter(markdown);
  } catch (cause) {
    // The code stays at the start of the message, and the parser's own explanation follows it.
    throw new Error(`SKILL_INVALID_MARKDOWN: ${errorMessage(cause)}`, { cause });
  }
}

export interface SkillDescriptor {
  packageId: string;
  version: string;
  runtimeRequirements: SkillRuntimeRequirement[];
}

/** What the package's descriptor declares, with defaults. */
export function descriptor(bytes: Buffer | undefined, slug: string): SkillDescriptor {
  // A package without a descriptor is treated like an empty one: the slug "report" gives
  // "local.report", version "0.1.0" and no requirements.
  const declared = bytes ? parseDescriptor(bytes) : {};
  // All three keys are optional, but an unknown one such as "name" is refused, so a misspelt key
  // doesn't silently turn into a default.
  if (!isRecord(declared) || !hasExactKeys(declared, [], ["packageId", "version", "runtimeRequirements"])) {
    throw new Error("SKILL_INVALID_DESCRIPTOR");
  }
  // The defaults go through the same schema as declared values. A null counts as absent here,
  // because of the `??`.
  const identity = DeclaredIdentity.safeParse({
    packageId: declared.packageId ?? `local.${slug}`,
    version: declared.version ?? "0.1.0",
  });
  if (!identity.success) throw new Error("SKILL_INVALID_IDENTITY");
  const runtimeRequirements = declared.runtimeRequirements ?? [];
  if (!isSkillRuntimeRequirements(runtimeRequirements)) throw new Error("SKILL_INVALID_RUNTIME");
  return { ...identity.data, runtimeRequirements };
}

function parseDescriptor(bytes: Buffer): unknown {
  try {
    return JSON.parse(withoutByteOrderMark(bytes.toString()));
  } catch (cause) {
    // Unlike readHeader, this leaves the parser's message in the cause only.
    throw new Error("SKILL_INVALID_DESCRIPTOR", { cause });
  }
}
