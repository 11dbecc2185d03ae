// One entry of the catalog. The order of the checks decides which refusal a faulty entry gets.
import { isCount, isRecord, isText } from "../../../../shared/rules.ts";
import { type FileDigest, isSha256 } from "../../../core/storage/file-digest.ts";
import { requireFolderName, requireRelativePath } from "./relative-paths.ts";

/**
 * An entry with this id or the next is refused unless it pins a runtime descriptor.
 */
export const IMAGE_TO_UI_CORE = "screenshot-codegen";
export const IMAGE_TO_UI_VIDEO = "screenshot-codegen-video";
/**
 * 33,554,432 bytes; a descriptor of just this size still passes.
 */
export const MAX_DESCRIPTOR_BYTES = 32 * 1024 * 1024;
/**
 * Stands in when an entry names no priority, so an entry with 0 comes before it.
 */
const DEFAULT_PRIORITY = 100;

/**
 * Background components are fetched by startBackgroundDownloads, the others when something asks
 * for them.
 */
export type ComponentPolicy = "background" | "on-demand";

export interface PinnedFile extends FileDigest {
  /** From the runtime root. */
  relativePath: string;
}

/**
 * Either empty, or "local-built" alone, or all three members together.
 */
interface BuildProvenance {
  source?: "local-built" | "remote-reused";
  logicalInput?: Record<string, unknown>;
  logicalInputSha256?: string;
}

export interface ComponentResourceDefinition extends BuildProvenance {
  id: string;
  version: string;
  policy: ComponentPolicy;
  /** A lower number is installed first. */
  priority: number;
  /**
   * The digest and size are those of the packed file, and they are what a download is checked
   * against.
   */
  archive: FileDigest & { relativeUrl: string; format: "tar.gz" };
  /** A folder inside the archive's "payload". */
  runtimeRoot: string;
  runtimeDescriptor?: PinnedFile;
  /**
   * Left out, never empty, when the entry requires no files.
   */
  requiredFiles?: string[];
}

/** A list passes too, and then fails on its first member. */
export const hasMembers = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

/**
 * Returns the error and leaves the throw to the caller, so that the compiler narrows the type
 * after each check.
 */
const invalid = (what: string) => new Error(`Invalid component resource ${what}.`);

/**
 * Builds a new object from the checked members, so unknown members of an entry are dropped.
 */
export function parseDefinition(entry: unknown): ComponentResourceDefinition {
  if (!hasMembers(entry)) throw invalid("definition");
  const { archive, policy, priority = DEFAULT_PRIORITY } = entry;
  if (!hasMembers(archive)) throw invalid("archive");
  if (policy !== "background" && policy !== "on-demand") throw invalid("policy");
  const { format, sha256, size } = archive;
  if (format !== "tar.gz") throw new Error("Unsupported component resource archive format.");
  if (!isSha256(sha256)) throw invalid("SHA-256");
  // A count may be zero, but an archive may not be empty.
  if (!isCount(size) || size === 0) throw invalid("archive size");
  if (!isCount(priority)) throw invalid("priority");
  const runtimeDescriptor = entry.runtimeDescriptor === undefined ? undefined : parsePin(entry.runtimeDescriptor);
  const provenance = parseProvenance(entry);
  const id = requireFolderName(entry.id, "id");
  // Compared only after the id has passed as a folder name, since it also names the component's
  // folder on disk.
  if (!runtimeDescriptor && [IMAGE_TO_UI_CORE, IMAGE_TO_UI_VIDEO].includes(id)) {
    throw new Error("Screenshot-codegen requires a pinned runtime descriptor.");
  }
  const requiredFiles = parseRequiredFiles(entry.requiredFiles);
  return {
    id,
    version: requireFolderName(entry.version, "version"),
    policy,
    priority,
    archive: {
      relativeUrl: requireRelativePath(archive.relativeUrl, "archive path"),
      sha256: sha256.toLowerCase(),
      size,
      format,
    },
    runtimeRoot: requireRelativePath(entry.runtimeRoot, "runtime root"),
    ...(runtimeDescriptor && { runtimeDescriptor }),
    ...(requiredFiles.length > 0 && { requiredFiles }),
    ...provenance,
  };
}

function parsePin(pin: unknown): PinnedFile {
  // Anything but a record becomes an empty object and so fails the same check as a record without
  // members.
  const { relativePath, sha256, size } = isRecord(pin) ? pin : ({} as Record<string, unknown>);
  if (!isText(relativePath) || !isSha256(sha256) || !isCount(size) || size === 0 || size > MAX_DESCRIPTOR_BYTES) {
    throw invalid("runtime descriptor");
  }
  requireRelativePath(relativePath, "runtime descriptor path");
  // Digests are kept in lower case, so that two spellings of one digest compare as equal.
  return { relativePath, sha256: sha256.toLowerCase(), size };
}

function parseProvenance({ source, logicalInput, logicalInputSha256 }: Record<string, unknown>): BuildProvenance {
  // "local-built" may stand without a logical input. "remote-reused" may not: it goes on to the
  // checks below and fails there if the input or its digest is missing.
  if (source !== "remote-reused" && logicalInput === undefined && logicalInputSha256 === undefined) {
    return source === "local-built" ? { source } : {};
  }
  if (source !== "local-built" && source !== "remote-reused") throw invalid("source");
  if (!isRecord(logicalInput)) throw invalid("logical input");
  if (!isSha256(logicalInputSha256)) throw invalid("logical input SHA-256");
  return { source, logicalInput, logicalInputSha256: logicalInputSha256.toLowerCase() };
}

/**
 * The default covers a missing member only; null is no array and is refused.
 */
function parseRequiredFiles(files: unknown = []): string[] {
  if (!Array.isArray(files)) throw invalid("required files");
  const paths = files.map((file, index) => requireRelativePath(file, `required file ${index}`));
  // Compares the paths as they are spelled, still encoded.
  if (new Set(paths).size < paths.length) throw new Error("Duplicate component resource required file.");
  return paths;
}
