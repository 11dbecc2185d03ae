/*
 * Describes the files of a finished delivery and binds them to the cut they were made from. The
 * artifacts are measured on disk first; the manifest is then built from those descriptions, the
 * timeline and the selected takes. Everything is validated again at that point, because the
 * timeline and the artifacts come in as unknown values.
 */
import { stat } from "node:fs/promises";
import { relative, resolve } from "node:path";
import {
  DRAMA_ARTIFACT_KINDS,
  type DramaArtifactKind,
  type DramaDeliveryArtifact,
  type DramaDeliveryManifest,
  type DramaSelectedTake,
} from "../../../../shared/drama/delivery-records.ts";
import { isCount, isNonBlank, isOneOf, isRecord } from "../../../../shared/rules.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { isSha256 } from "../document/attempt-and-take.ts";
import { identifier } from "../document/field-checks.ts";
import { assertTake, validateDramaTimelineDocument } from "./timeline.ts";

const isArtifactKind = isOneOf(DRAMA_ARTIFACT_KINDS);

/** What the delivered files are now. An episode without subtitles has an empty subtitle file. */
export function buildDramaDeliveryArtifacts({
  root = process.cwd(),
  files,
}: {
  root?: string;
  files: Partial<Record<DramaArtifactKind, string>>;
}): Promise<DramaDeliveryArtifact[]> {
  const entries = Object.entries(files) as [DramaArtifactKind, string][];
  return Promise.all(
    entries.map(async ([kind, path]) => {
      const file = await stat(path);
      // A folder is reported with the same message as an empty file.
      if (!file.isFile() || (file.size === 0 && kind !== "srt")) throw new Error(`Delivery ${kind} artifact is empty`);
      // Both sides are made absolute before they are compared, and separators become forward
      // slashes. With root /out, the file /out/one/final.mp4 is recorded as one/final.mp4.
      const relativePath = relative(resolve(root), resolve(path)).replaceAll("\\", "/");
      // An empty result is the root itself, and a leading parent step means the file lies above or
      // beside it. Comparing with the slash lets a name that merely begins with two dots through.
      if (relativePath === "" || relativePath === ".." || relativePath.startsWith("../"))
        throw new Error(`Delivery ${kind} artifact is outside root`);
      // The size comes from the hashing call, not from the earlier stat, so that it is reported
      // together with the digest.
      const { sha256, size: bytes } = await hashFile(path);
      return { kind, relativePath, bytes, sha256 };
    }),
  );
}

/**
 * Returns the same object with a narrower type, not a copy. Zero bytes are accepted for subtitles
 * only, as when the artifacts are built.
 */
export function assertArtifact(artifact: unknown): DramaDeliveryArtifact {
  const isValid =
    isRecord(artifact) &&
    isArtifactKind(artifact.kind) &&
    isNonBlank(artifact.relativePath) &&
    !artifact.relativePath.startsWith("/") &&
    !artifact.relativePath.includes("..") &&
    isCount(artifact.bytes) &&
    (artifact.bytes > 0 || artifact.kind === "srt") &&
    isSha256(artifact.sha256);
  if (!isValid) throw new Error("delivery artifact is invalid");
  return artifact as unknown as DramaDeliveryArtifact;
}

export function buildDramaDeliveryManifest({
  id,
  timeline: cut,
  selectedTakes,
  artifacts,
}: {
  id: string;
  timeline: unknown;
  selectedTakes: readonly DramaSelectedTake[];
  artifacts: readonly unknown[];
}): DramaDeliveryManifest {
  identifier(id, "delivery id");
  const timeline = validateDramaTimelineDocument(cut);
  // The total and the count for each kind work together: the first refuses extra entries, the
  // second a kind that is missing or repeated.
  if (!Array.isArray(artifacts) || artifacts.length !== 3) throw new Error("delivery requires exactly three artifacts");
  const checked = artifacts.map(assertArtifact);
  for (const kind of DRAMA_ARTIFACT_KINDS) {
    if (checked.filter((artifact) => artifact.kind === kind).length !== 1)
      throw new Error(`delivery requires one ${kind} artifact`);
  }
  // Takes are checked before their source and digest are recorded. Their duration is left out, as
  // the manifest gives its length in frames.
  const provenance = selectedTakes.map((take) => {
    assertTake(take);
    const { shotId, takeId, sourceUri, sourceSha256 } = take;
    return { shotId, takeId, sourceUri, sourceSha256 };
  });
  const { clips, fps, durationFrames } = timeline;
  // The lengths are compared first, so every index below has a clip. Order matters as well: clips
  // of shots a, b with takes of b, a are refused.
  const followsClips =
    provenance.length === clips.length &&
    provenance.every(({ shotId, takeId }, index) => {
      const clip = clips[index]!;
      return clip.shotId === shotId && clip.takeId === takeId;
    });
  if (!followsClips) throw new Error("delivery provenance does not match timeline clips");
  return { schemaVersion: 1, id, timelineId: timeline.id, fps, durationFrames, artifacts: checked, provenance };
}
