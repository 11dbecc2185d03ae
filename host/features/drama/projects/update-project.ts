/*
 * Turns a stored drama project and one save into a new, checked document. Shots are updated first,
 * because the episode step then drops those that the save left out. The chosen takes are looked up
 * after both, among the episodes as they now stand, and the durations are summed after that. A
 * comparison with the stored project then decides whether a finished film falls back to a draft.
 * The steps write into a working copy, so an error halfway leaves the stored project as it was.
 */
import {
  DRAMA_VIDEO_TIERS,
  type DramaEpisode,
  type DramaProjectDocument,
  type DramaShot,
} from "../../../../shared/drama/project-records.ts";
import { dramaRatio, shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import type { DramaProjectSave, DramaShotUpdate } from "../../../../shared/drama/requests.ts";
import { sameShots } from "../../../../shared/drama/same-shot.ts";
import { isCount, isText } from "../../../../shared/rules.ts";
import { isSamePlain } from "../../../../shared/same-plain.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { adoptCut, adoptedTakes, emptyCut, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { idsOf, textList } from "../document/field-checks.ts";
import { parseDramaProjectDocument } from "../document/project-document.ts";
import { checkDramaRatio } from "./compile-project.ts";

const MOST_REASON_CHARACTERS = 1000;

/** Returns the changed project, checked. The given one stays as it is. */
export function updatedProject(stored: DramaProjectDocument, save: DramaProjectSave): DramaProjectDocument {
  // The check at the end copies the rest. Old videos make up most of a document.
  const { shots, episodes, timeline, delivery } = stored;
  // The steps below change these four parts in place, so they need their own copy; title, brief
  // and ratio are simply replaced on the new outer object.
  const project = { ...stored, ...copyPlainData({ shots, episodes, timeline, delivery }) };
  rememberDramaDelivery(project);
  updateShots(project, save);
  if (save.episodes) replaceEpisodes(project, save.episodes, save.shots);
  // A blank title is ignored, while a blank brief empties the old one.
  if (save.title?.trim()) project.title = save.title.trim();
  if (save.brief !== undefined) project.brief = save.brief.trim();
  if (save.ratio !== undefined) {
    checkDramaRatio(save.ratio);
    project.ratio = save.ratio;
  }

  const takes = selectAdoptedTakes(project, chosenTakes(project, save));
  // Without takes the cut is left alone here, and emptied below only if the shots or the cut
  // differ from the stored ones.
  if (takes.length > 0) adoptCut(project, takes, DRAMA_FPS);
  // The sums must be there before the comparison, because an episode's duration is part of what
  // cutOf returns.
  sumDurations(project);

  if (!sameShots(stored.shots, project.shots) || !isSamePlain(cutOf(stored), cutOf(project))) {
    if (project.delivery.outputUri) project.delivery.status = "draft";
    if (takes.length === 0) emptyCut(project);
  }
  return parseDramaProjectDocument(project);
}

/** What a film is made from, besides its shots. Where the cards lie on an episode's board isn't part of it. */
const cutOf = (project: DramaProjectDocument) => ({
  episodes: project.episodes.map((episode) => ({ ...episode, canvas: undefined })),
  clips: project.timeline.clips,
  ratio: dramaRatio(project),
});

function updateShots(project: DramaProjectDocument, { shots: updates, episodes }: DramaProjectSave): void {
  const shots = new Map(project.shots.map((shot) => [shot.id, shot]));
  const revisions = idsOf(project.assetRevisions);
  const updated = new Set<string>();
  for (const update of updates) {
    const { shotId, durationMs } = update;
    // Two updates for one shot have no clear winner, so the whole save is refused.
    if (updated.has(shotId)) throw new Error(`Duplicate drama shot ${shotId}`);
    updated.add(shotId);
    let shot = shots.get(shotId);
    if (!shot) {
      // A new shot needs the episode list in the same save, because that is what gives it a place.
      if (!episodes) throw new Error(`Drama shot ${shotId} not found`);
      shot = { id: shotId, durationMs, assetRevisionIds: [], generationAttemptIds: [], prompt: "" };
      project.shots.push(shot);
    }
    updateShot(shot, update, revisions);
  }
}

function updateShot(shot: DramaShot, update: DramaShotUpdate, revisions: ReadonlySet<string>): void {
  const { prompt, subtitle, durationMs, mode, channel, assetRevisionIds, reviewReason } = update;
  if (!isCount(durationMs) || durationMs < 1) throw new Error("Drama shot duration must be positive");
  if (!isText(prompt)) throw new Error("镜头画面描述格式无效");
  if (!DRAMA_VIDEO_TIERS.includes(mode)) throw new Error("生成模型不受支持");
  const unknown = textList(assetRevisionIds, "shot.assetRevisionIds").find((id) => !revisions.has(id));
  if (unknown !== undefined) throw new Error(`Unknown drama asset revision ${unknown}`);

  Object.assign(shot, { prompt: prompt.trim(), durationMs, assetRevisionIds: [...assetRevisionIds], mode, channel });
  // Here and for the fields below, undefined keeps the stored value, while an empty subtitle
  // clears it.
  if (subtitle !== undefined) shot.subtitle = subtitle.trim();
  if (update.referenceMode !== undefined) shot.referenceMode = update.referenceMode;
  if (update.referenceBindings !== undefined) shot.referenceBindings = copyPlainData(update.referenceBindings);
  if (reviewReason === undefined) return;
  // The length is measured before trimming: 1000 characters pass and 1001 fail, even if the last
  // one is a blank. A note of blanks only removes the stored one.
  if (!isText(reviewReason) || reviewReason.length > MOST_REASON_CHARACTERS) throw new Error("镜头检查说明过长");
  shot.reviewReason = reviewReason.trim() || undefined;
}

function replaceEpisodes(
  project: DramaProjectDocument,
  episodes: readonly DramaEpisode[],
  updates: readonly DramaShotUpdate[],
): void {
  const updated = new Set(updates.map(({ shotId }) => shotId));
  const missing = episodes.flatMap(({ shotIds }) => shotIds).find((id) => !updated.has(id));
  if (missing !== undefined) throw new Error(`Episode references missing editable shot ${missing}`);
  const stored = new Map(project.episodes.map((episode) => [episode.id, episode]));
  project.episodes = episodes.map((episode) => withHostTexts(episode, stored.get(episode.id)));
  const paid = new Set(project.generationAttempts.map(({ shotId }) => shotId));
  // Shots outside the save survive if a generation attempt points to them. With stored shots a, b
  // and c, an update for a and an attempt for b, the result keeps a and b and drops c.
  project.shots = project.shots.filter(({ id }) => updated.has(id) || paid.has(id));
  project.timeline.episodeIds = episodes.map(({ id }) => id);
}

/** No screen edits these with the episode. A draft that is older than the AI's last text or a saved note would undo them. */
function withHostTexts(episode: DramaEpisode, stored: DramaEpisode | undefined): DramaEpisode {
  const copy = copyPlainData(episode);
  if (!stored) return copy;
  const { settlement, continuityReport, planningProposal, structure } = stored;
  // The stored values win even when they are undefined, so a draft can't bring back a text that is
  // gone.
  return { ...copy, settlement, continuityReport, planningProposal, structure };
}

/** From each shot to its take: those of the cut, and in their place those that the user has chosen. */
function chosenTakes(project: DramaProjectDocument, { shots: updates, selectedTakeIds, episodeId }: DramaProjectSave) {
  const chosen = adoptedTakes(project);
  const choose = (shotId: string, ids: readonly string[]) => {
    const take = project.takes?.find((candidate) => candidate.shotId === shotId && ids.includes(candidate.id));
    // A take without a hash counts as missing, and so does one that belongs to another shot.
    if (!take?.sha256) throw new Error("所选片段不存在");
    chosen.set(shotId, take.id);
  };
  for (const { shotId, takeId } of updates) if (takeId) choose(shotId, [takeId]);
  if (!selectedTakeIds) return chosen;
  const scope = episodeId ? project.episodes.filter(({ id }) => id === episodeId) : project.episodes;
  if (episodeId && scope.length === 0) throw new Error("Drama episode not found");
  const shots = scope.flatMap((episode) => shotsOfEpisode(project, episode));
  // Distinct ids in the number of the shots, and a find for each shot below, leave room for
  // exactly one take per shot. For shots a and b, two takes of a pass this line, but choose then
  // throws for b.
  if (new Set(selectedTakeIds).size !== selectedTakeIds.length || selectedTakeIds.length !== shots.length) {
    throw new Error("每个镜头需要选择一个版本");
  }
  for (const { id } of shots) choose(id, selectedTakeIds);
  return chosen;
}

export function sumDurations(project: DramaProjectDocument): void {
  const sum = (entries: readonly { durationMs: number }[]) =>
    entries.reduce((total, { durationMs }) => total + durationMs, 0);
  // Episodes come first, because the timeline adds up their fresh sums. Two shots of 5000 and
  // 10000 ms make an episode of 15000; an episode without shots gets 0.
  for (const episode of project.episodes) episode.durationMs = sum(shotsOfEpisode(project, episode));
  const { timeline, episodes } = project;
  timeline.durationMs = sum(episodes.filter(({ id }) => timeline.episodeIds.includes(id)));
}
