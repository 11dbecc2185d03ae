// What the user does with the shots of an episode. All of it edits the draft in place.
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import type { DramaTimelineClip } from "../../../../../shared/drama/delivery-records.ts";
import type {
  DramaEpisode,
  DramaProjectDocument,
  DramaShot,
  DramaShotReferenceBinding,
} from "../../../../../shared/drama/project-records.ts";
import {
  DEFAULT_DRAMA_CHANNEL,
  DEFAULT_DRAMA_TIER,
  shotsOfEpisode,
} from "../../../../../shared/drama/reading-rules.ts";
import { shotBindings } from "../../../../../shared/drama/shot-bindings.ts";

/** "01" for the first shot; empty for a shot that has left the episode. */
export function shotNumber(episode: Readonly<Pick<DramaEpisode, "shotIds">> | undefined, shotId: string): string {
  const index = episode?.shotIds.indexOf(shotId) ?? -1;
  return index < 0 ? "" : String(index + 1).padStart(2, "0");
}

export const shotSeconds = (shots: readonly Pick<DramaShot, "durationMs">[]): number =>
  shots.reduce((sum, { durationMs }) => sum + durationMs, 0) / 1000;

/** After every change of a shot's duration or of the list of shots. */
export function recountDuration(project: DramaProjectDocument, episode: DramaEpisode): void {
  episode.durationMs = 1000 * shotSeconds(shotsOfEpisode(project, episode));
}

export function appendNewShot(project: DramaProjectDocument, episode: DramaEpisode): DramaShot {
  const shot: DramaShot = {
    id: `shot-${crypto.randomUUID()}`,
    durationMs: 15_000,
    prompt: "",
    subtitle: "",
    assetRevisionIds: [],
    generationAttemptIds: [],
    mode: DEFAULT_DRAMA_TIER,
    channel: DEFAULT_DRAMA_CHANNEL,
  };
  project.shots.push(shot);
  episode.shotIds.push(shot.id);
  episode.durationMs += shot.durationMs;
  return shot;
}

/** Another episode may still show the shot. */
export function removeShot(project: DramaProjectDocument, episode: DramaEpisode, shotId: string): void {
  episode.shotIds = episode.shotIds.filter((id) => id !== shotId);
  if (!project.episodes.some(({ shotIds }) => shotIds.includes(shotId))) {
    project.shots = project.shots.filter(({ id }) => id !== shotId);
  }
  recountDuration(project, episode);
}

/** Puts a removed shot back where it was, with what the cut held of it. */
export function restoreShot(
  project: DramaProjectDocument,
  episode: DramaEpisode,
  shot: DramaShot,
  place: number,
  clips: readonly DramaTimelineClip[],
): void {
  const { timeline } = project;
  if (!project.shots.some(({ id }) => id === shot.id)) project.shots.push(shot);
  const others = timeline.clips?.filter(({ shotId }) => shotId !== shot.id) ?? [];
  project.timeline = { ...timeline, clips: [...others, ...clips] };
  if (!episode.shotIds.includes(shot.id)) episode.shotIds = episode.shotIds.toSpliced(place, 0, shot.id);
  recountDuration(project, episode);
}

export function canMoveShot({ shotIds }: DramaEpisode, shotId: string | undefined, offset: 1 | -1): boolean {
  const index = shotIds.indexOf(shotId ?? "");
  return index >= 0 && shotIds[index + offset] !== undefined;
}

export function moveShot(episode: DramaEpisode, shotId: string, offset: 1 | -1): void {
  const { shotIds } = episode;
  const index = shotIds.indexOf(shotId);
  episode.shotIds = shotIds.with(index, shotIds[index + offset]!).with(index + offset, shotId);
}

/** Stores what a shot refers to. Its list of assets always follows. */
export function setBindings(shot: DramaShot, bindings: readonly DramaShotReferenceBinding[]): void {
  shot.referenceBindings = [...bindings];
  shot.assetRevisionIds = [...new Set(bindings.map(({ assetRevisionId }) => assetRevisionId))];
}

/** The assets that count in the shot's mode: its frames, or what shows how it looks. */
export function activeReferences(shot: DramaShot, assets: readonly DramaAssetRevision[]): string[] {
  const isFrame = (role: string) => role === "first_frame" || role === "last_frame";
  const counted = shotBindings(shot, assets).filter(({ role }) => isFrame(role) === (shot.referenceMode === "frames"));
  return [...new Set(counted.map(({ assetRevisionId }) => assetRevisionId))];
}
