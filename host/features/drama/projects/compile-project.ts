/*
 * Builds a new project document with one episode from a user's idea, and returns it without
 * storing it. The input is checked before anything is built. Quick mode makes three shots, each a
 * beat followed by the same brief; professional mode makes none, so its episode and timeline start
 * with a length of 0.
 */
import { DRAMA_RATIOS, type DramaAssetRevision, type DramaRatio } from "../../../../shared/drama/asset-records.ts";
import type { DramaCreationMode, DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import {
  DEFAULT_DRAMA_CHANNEL,
  DEFAULT_DRAMA_RATIO,
  DEFAULT_DRAMA_TIER,
} from "../../../../shared/drama/reading-rules.ts";
import { titleFromBrief } from "../../../../shared/drama/title-from-brief.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { projectIdFor } from "./identifiers.ts";
import { DEFAULT_SHOT_DURATION_MS, isShotDuration } from "./shot-durations.ts";

export interface DramaProjectIdea {
  brief: string;
  mode?: DramaCreationMode;
  durationMs?: number;
  /**
   * Used only as the creation time of references that come without one.
   */
  now?: string;
  projectId?: string;
  references?: readonly DramaAssetRevision[];
  ratio?: DramaRatio;
}

const beats = ["Opening beat: ", "Turning point: ", "Resolution: "];

export function compilePromptCorvantaDramaProject(idea: DramaProjectIdea): DramaProjectDocument {
  const { mode = "quick", durationMs = DEFAULT_SHOT_DURATION_MS, ratio = DEFAULT_DRAMA_RATIO, references = [] } = idea;
  const brief = idea.brief.trim();
  if (mode !== "quick" && mode !== "professional") throw new Error("Invalid drama creation mode");
  // A professional project may start with a blank brief.
  if (brief === "" && mode === "quick") throw new Error("Drama brief is required");
  if (!isShotDuration(durationMs)) throw new Error("Drama quick shot duration must be 5, 10 or 15 seconds");
  checkDramaRatio(ratio);

  const createdAt = idea.now ?? new Date().toISOString();
  // Has to come before the shots, since firstShot reads these copies and gives each shot all of
  // their ids.
  const assetRevisions = references.map((reference) => projectCopy(reference, createdAt));
  const shots = mode === "quick" ? beats.map((beat, index) => firstShot(index + 1, beat + brief)) : [];
  const title = titleFromBrief(brief);
  // Shots all have the same length: 5000 for each gives 15,000 in quick mode.
  const length = durationMs * shots.length;
  return {
    schemaVersion: 1,
    id: projectIdFor(idea.projectId),
    title,
    creationMode: mode,
    brief,
    assetRevisions,
    episodes: [{ id: "episode-1", title, durationMs: length, shotIds: shots.map(({ id }) => id) }],
    shots,
    generationAttempts: [],
    timeline: { id: "timeline-1", episodeIds: ["episode-1"], durationMs: length },
    delivery: firstDelivery("timeline-1"),
    ratio,
  };

  function firstShot(number: number, prompt: string): DramaShot {
    return {
      id: `shot-${number}`,
      durationMs,
      assetRevisionIds: assetRevisions.map(({ id }) => id),
      generationAttemptIds: [],
      prompt,
      mode: DEFAULT_DRAMA_TIER,
      channel: DEFAULT_DRAMA_CHANNEL,
    };
  }
}

/**
 * The type holds only at compile time, so a value from outside is checked here as well.
 */
export function checkDramaRatio(ratio: DramaRatio): void {
  if (!DRAMA_RATIOS.includes(ratio)) throw new Error("短剧画面比例不受支持");
}

/**
 * Makes a new object on each call, with no output yet.
 */
export const firstDelivery = (timelineId: string): DramaProjectDocument["delivery"] => ({
  id: "delivery-1",
  timelineId,
  format: "mp4",
  status: "draft",
  outputUri: null,
});

function projectCopy(reference: DramaAssetRevision, now: string): DramaAssetRevision {
  // The default time applies only when createdAt is undefined. Members not named here are left
  // behind.
  const { id, assetId, revision, kind, name, uri, mimeType, createdAt = now, bible } = reference;
  // The bible is copied so that the project's version doesn't share it with the reference, and the
  // member is left out when there is none.
  return { id, assetId, revision, kind, name, uri, mimeType, createdAt, ...(bible && { bible: copyPlainData(bible) }) };
}
