/*
 * Turns unknown data into asset revisions, with their sources and bibles. Each parser settles
 * which keys may be there, checks the values, throws at a mismatch and returns a new object.
 * parseRevision hands the nested parts to the parsers for source and bible, which can also be
 * called by themselves.
 */
import {
  DRAMA_ASSET_KINDS,
  DRAMA_ASSET_ROLES,
  type DramaAssetBible,
  type DramaAssetRevision,
  type VisualAssetSource,
} from "../../../../shared/drama/asset-records.ts";
import { isOneOf, isSafeInteger } from "../../../../shared/rules.ts";
import {
  boundedText,
  exactKeys,
  identifier,
  knownKeys,
  members,
  optionalMembers,
  record,
  text,
} from "./field-checks.ts";

const LABEL = "asset revision";

const required = ["id", "assetId", "revision", "kind", "name", "uri", "mimeType", "createdAt"] as const;

/**
 * The members that each kind of source has besides kind itself. The Record type makes the compiler
 * ask for an entry here when a kind is added.
 */
const sourceMembers: Readonly<Record<VisualAssetSource["kind"], { required: string[]; optional?: string[] }>> = {
  "canvas-node": { required: ["canvasProjectId", "canvasNodeId"] },
  "director-desk": { required: ["projectFingerprint", "shotId"] },
  upload: { required: ["path"] },
  "prompt-image-result": { required: ["imageId", "path"], optional: ["batchId", "sessionId"] },
  generated: { required: ["provider", "jobId"] },
};

const description = boundedText(4000);

export const isDramaAssetKind = isOneOf(DRAMA_ASSET_KINDS);

export function parseRevision(value: unknown): DramaAssetRevision {
  const fields = exactKeys(value, LABEL, required, ["roles", "source", "bible"]);
  const { kind, revision, roles, source, bible } = fields;
  if (!isDramaAssetKind(kind)) throw new Error("asset revision.kind is invalid");
  // Revisions count from 1, so 0 is refused, as are fractions and numbers too large to be exact.
  if (!isSafeInteger(revision) || revision < 1) throw new Error("asset revision.revision must be positive");
  // Spreading false adds nothing, so absent roles, source or bible leave no key in the result.
  // Null does not count as absent: null roles go to parseRoles and are refused.
  return {
    ...members(fields, LABEL, { id: identifier, assetId: identifier }),
    revision,
    kind,
    ...members(fields, LABEL, { name: text, uri: text, mimeType: text, createdAt: text }),
    ...(roles !== undefined && { roles: parseRoles(roles) }),
    ...(source !== undefined && { source: parseVisualAssetSource(source) }),
    ...(bible !== undefined && { bible: parseDramaAssetBible(bible) }),
  };
}

export function parseVisualAssetSource(value: unknown): VisualAssetSource {
  const label = `${LABEL}.source`;
  // The kind is read first, because it decides which other keys are allowed.
  const { kind } = record(value, label);
  if (!isSourceKind(kind)) throw new Error(`${label}.kind is invalid`);
  const { required, optional = [] } = sourceMembers[kind];
  const fields = exactKeys(value, label, ["kind", ...required], optional);
  // For "upload" this gives { path: text }, so a path that is not text is refused.
  const checks = Object.fromEntries([...required, ...optional].map((name) => [name, text]));
  // Required members can pass through optionalMembers because exactKeys has already asked for
  // them. The cast is needed since fromEntries loses the names of the members.
  return { kind, ...optionalMembers(fields, label, checks) } as VisualAssetSource;
}

export function parseDramaAssetBible(value: unknown): DramaAssetBible {
  const label = "asset bible";
  const fields = knownKeys(value, label, ["appearance", "wardrobe", "environment", "style", "locked"]);
  const { locked } = fields;
  if (locked !== undefined && typeof locked !== "boolean") throw new Error("asset bible.locked must be boolean");
  const texts = { appearance: description, wardrobe: description, environment: description, style: description };
  // Compared with undefined and not by truth, so a locked of false stays in the result and differs
  // from none.
  return { ...optionalMembers(fields, label, texts), ...(locked !== undefined && { locked }) };
}

function parseRoles(value: unknown): DramaAssetRevision["roles"] {
  if (!Array.isArray(value) || !value.every(isOneOf(DRAMA_ASSET_ROLES))) {
    throw new Error("asset revision.roles is invalid");
  }
  // A copy, so later changes to the input do not reach the revision. An empty list passes, and
  // repeated roles are kept.
  return [...value];
}

/**
 * Looks at own keys only, since inherited names such as "toString" would otherwise pass as a kind.
 */
const isSourceKind = (kind: unknown): kind is VisualAssetSource["kind"] =>
  typeof kind === "string" && Object.hasOwn(sourceMembers, kind);
