/*
 * Checks timelines, deliveries and the history entries that pair one of each. Every record refuses
 * unknown members, and the tables of checks then read the values in their own order. Rules that
 * span several members, such as the frame sums of clips and timelines, run afterwards on the
 * values already read. Nested parsers report failures under their own names, not under that of the
 * record around them.
 */
import {
  DRAMA_ARTIFACT_KINDS,
  type DramaDelivery,
  type DramaDeliveryArtifact,
  type DramaDeliveryHistoryEntry,
  type DramaDeliveryProvenance,
  type DramaTimeline,
  type DramaTimelineClip,
} from "../../../../shared/drama/delivery-records.ts";
import { isCount } from "../../../../shared/rules.ts";
import { isSha256 } from "./attempt-and-take.ts";
import {
  type Check,
  count,
  exactKeys,
  identifier,
  listOf,
  members,
  oneOf,
  optionalMembers,
  text,
  textList,
  textOrNull,
} from "./field-checks.ts";

const MOST_FRAMES_PER_SECOND = 120;

/**
 * Zero passes `isCount`, so the lower bound needs a test of its own. Both 1 and 120 are accepted.
 */
const fps: Check<number> = (value, label) => {
  if (!isCount(value) || value < 1 || value > MOST_FRAMES_PER_SECOND) throw new Error(`${label} is invalid`);
  return value;
};

const clipMembers = {
  shotId: identifier,
  takeId: identifier,
  startFrame: count,
  durationFrames: count,
  endFrame: count,
};

export function parseTimeline(value: unknown): DramaTimeline {
  const fields = exactKeys(value, "timeline", ["id", "episodeIds", "durationMs"], ["fps", "durationFrames", "clips"]);
  const timeline = {
    ...members(fields, "timeline", { id: identifier, episodeIds: textList, durationMs: count }),
    ...optionalMembers(fields, "timeline", { fps, durationFrames: count, clips: listOf(parseTimelineClip) }),
  };
  const { clips, durationFrames } = timeline;
  // True when just one of the two is there. A timeline may lack both, but clips without a total,
  // or a total without clips, are refused.
  if ((clips === undefined) !== (durationFrames === undefined)) {
    throw new Error("timeline clips and durationFrames must be provided together");
  }
  // `last` is undefined for absent clips and for an empty list alike, which is why the empty list
  // gets a separate test below.
  const last = clips?.at(-1);
  // The total is the end of the last clip: if that clip starts at frame 30 and lasts 60, it ends
  // at 90, and durationFrames must be 90.
  if (last && last.endFrame !== durationFrames) throw new Error("timeline durationFrames does not match clips");
  if (clips && !last && durationFrames !== 0) {
    throw new Error("timeline durationFrames must be zero when clips are empty");
  }
  return timeline;
}

export function parseTimelineClip(value: unknown): DramaTimelineClip {
  const label = "timeline clip";
  const clip = members(exactKeys(value, label, Object.keys(clipMembers)), label, clipMembers);
  // The end frame is exclusive: a clip from 0 that lasts 24 frames ends at 24, and the next one
  // can start there. A clip of no frames is refused.
  if (clip.durationFrames < 1 || clip.endFrame !== clip.startFrame + clip.durationFrames) {
    throw new Error("timeline clip frame bounds are invalid");
  }
  return clip;
}

export function parseDelivery(value: unknown): DramaDelivery {
  // `outputUri` has to be present, but may be null, since only undefined counts as missing.
  const keys = ["id", "timelineId", "format", "status", "outputUri"];
  const fields = exactKeys(value, "delivery", keys, ["artifacts", "provenance"]);
  return {
    ...members(fields, "delivery", {
      id: identifier,
      timelineId: identifier,
      format: text,
      status: oneOf<DramaDelivery["status"]>(["draft", "delivered"]),
      outputUri: textOrNull,
    }),
    ...optionalMembers(fields, "delivery", {
      artifacts: listOf(parseDeliveryArtifact),
      provenance: listOf(parseDeliveryProvenance),
    }),
  };
}

export function parseDeliveryArtifact(value: unknown): DramaDeliveryArtifact {
  const label = "delivery artifact";
  const fields = exactKeys(value, label, ["kind", "relativePath", "bytes", "sha256"]);
  const artifact = members(fields, label, {
    kind: oneOf(DRAMA_ARTIFACT_KINDS),
    relativePath: text,
    bytes: count,
    sha256: text,
  });
  // `members` has only established that both are texts; their form is tested here, with one
  // message for either failure.
  if (!isPathInside(artifact.relativePath) || !isSha256(artifact.sha256)) throw new Error(`${label} is invalid`);
  return artifact;
}

export function parseDeliveryProvenance(value: unknown): DramaDeliveryProvenance {
  const label = "delivery provenance";
  const fields = exactKeys(value, label, ["shotId", "takeId", "sourceUri", "sourceSha256"]);
  const checks = { shotId: identifier, takeId: identifier, sourceUri: text, sourceSha256: text };
  const provenance = members(fields, label, checks);
  if (!isSha256(provenance.sourceSha256)) throw new Error(`${label} sourceSha256 is invalid`);
  return provenance;
}

export function parseDeliveryHistoryEntry(value: unknown): DramaDeliveryHistoryEntry {
  const label = "delivery history entry";
  const fields = exactKeys(value, label, ["episodeId", "timeline", "delivery"]);
  return members(fields, label, { episodeId: identifier, timeline: parseTimeline, delivery: parseDelivery });
}

/**
 * Looks at the text alone. Two dots in a row are refused anywhere, so `a..b.mp4` fails just as
 * `../b.mp4` does.
 */
const isPathInside = (path: string) => path !== "" && !path.startsWith("/") && !path.includes("..");
