/*
 * Checks an untrusted manifest and extracts the core and browser records for one platform.
 * `resolveVideoCorvantaRuntimePair` selects by platform, architecture and kind first and parses
 * afterwards, so malformed records for other targets don't block this one. Both records must then
 * agree on their versions, because they are installed together in one folder named after the
 * core's version.
 */
import { z } from "zod";
import { isRecord } from "../../../../shared/rules.ts";
import { isSha256 } from "../../../core/storage/file-digest.ts";
import { safeVideoCorvantaArchivePath } from "./archives/archive-paths.ts";
import { isRuntimeIdentity, REMOTION_VERSION } from "./pins.ts";

const SUPPORTED_TARGETS = ["win32-x64", "win32-arm64", "darwin-x64", "darwin-arm64"];

const digest = z.string().refine(isSha256);
const version = z.string().refine(isRuntimeIdentity);

/**
 * Paths are compared in lower case, since `Tools/a` and `tools/a` are one file on a
 * case-insensitive disk: two entries, but a set of size 1, so the list is refused.
 */
export const RuntimeEntrypoints = z
  .array(
    z.object({
      relativePath: z.string().refine((path) => safeVideoCorvantaArchivePath(path)),
      sha256: digest,
      executable: z.boolean(),
    }),
  )
  .refine(
    (all) =>
      new Set(all.map((one) => safeVideoCorvantaArchivePath(one.relativePath)?.toLowerCase())).size === all.length,
  );

/**
 * Entrypoints stay unknown here so that `parseArtifact` can report their faults separately. The
 * refinement ties zip to win32 and tar.gz to darwin: win32 with tar.gz compares true with false
 * and fails.
 */
const ArtifactFields = z
  .object({
    platform: z.enum(["win32", "darwin"]),
    architecture: z.enum(["x64", "arm64"]),
    kind: z.enum(["core", "browser"]),
    runtimeVersion: version,
    protocolVersion: version,
    remotionVersion: z.string(),
    archiveKind: z.enum(["zip", "tar.gz"]),
    archiveUrl: z.string().regex(/^(https?|file):\/\//),
    archiveBytes: z.int().min(1),
    unpackedBytes: z.int().min(1),
    archiveSha256: digest,
    entrypoints: z.array(z.unknown()).min(1),
  })
  .refine(({ platform, archiveKind }) => (platform === "win32") === (archiveKind === "zip"));

export type RuntimeArtifact = Omit<z.infer<typeof ArtifactFields>, "entrypoints"> & {
  entrypoints: z.infer<typeof RuntimeEntrypoints>;
};
export type RuntimeArchitecture = RuntimeArtifact["architecture"];

export interface RuntimePair {
  core: RuntimeArtifact;
  browser: RuntimeArtifact;
}

export function resolveVideoCorvantaRuntimePair(
  manifest: unknown,
  platform: string,
  architecture: string,
): RuntimePair {
  const target = `${platform}-${architecture}`;
  if (!SUPPORTED_TARGETS.includes(target)) throw new Error(`Unsupported Video Corvanta runtime: ${target}`);
  if (!isRecord(manifest) || !Array.isArray(manifest.artifacts)) {
    throw new Error("Video Corvanta runtime manifest is malformed");
  }
  const records = manifest.artifacts
    .filter(isRecord)
    .filter((record) => record.platform === platform && record.architecture === architecture);
  const [coreRecord, browserRecord] = ["core", "browser"].map((kind) => records.find((one) => one.kind === kind));
  // Exactly one of each kind is required. Two core records leave the browser undefined, and a
  // duplicate beside a full pair makes the count 3; both are refused rather than resolved by
  // order.
  if (records.length !== 2 || !coreRecord || !browserRecord) {
    throw new Error(`Video Corvanta runtime manifest is incomplete for ${target}`);
  }
  const core = parseArtifact(coreRecord);
  const browser = parseArtifact(browserRecord);
  if (core.runtimeVersion !== browser.runtimeVersion || core.protocolVersion !== browser.protocolVersion) {
    throw new Error(`Video Corvanta runtime manifest pair is inconsistent for ${target}`);
  }
  return { core, browser };
}

function parseArtifact(record: Record<string, unknown>): RuntimeArtifact {
  // Tested before the schema, so that a version mismatch gets its own message even if other fields
  // are malformed.
  if (record.remotionVersion !== REMOTION_VERSION) throw new Error("Video Corvanta runtime remotionVersion is invalid");
  const fields = ArtifactFields.safeParse(record).data;
  if (!fields) throw new Error("Video Corvanta runtime manifest record is malformed");
  const entrypoints = RuntimeEntrypoints.safeParse(fields.entrypoints).data;
  if (!entrypoints) throw new Error("Video Corvanta runtime manifest entrypoint is malformed");
  return { ...fields, entrypoints };
}
