/*
 * Turns a stored planning proposal into an episode's scenes and shots. The outer function checks
 * that the proposal still fits the episode and swaps the finished project in; the inner one works
 * on a copy, so a failed check leaves the stored project as it was. Shots are written before the
 * cut and the total duration, since both depend on them.
 */
import type { DramaEpisodePlanningProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import type { InDramaEpisode } from "../../../../shared/drama/requests.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { adoptCut, adoptedTakes, emptyCut, selectAdoptedTakes } from "../cut/adopted-takes.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { parseDramaProjectDocument } from "../document/project-document.ts";
import { dramaProject, replaceDramaProject } from "../projects/find-project.ts";
import { sumDurations } from "../projects/update-project.ts";
import { validateDramaEpisodePlan } from "./check-plan.ts";
import { dramaEpisodeFingerprint } from "./episode-fingerprint.ts";

export function applyPromptCorvantaDramaEpisodePlan(
  host: CorvantaBackendHost,
  { projectId, episodeId, proposalId }: InDramaEpisode & { proposalId: string },
): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  const proposal = project?.episodes.find(({ id }) => id === episodeId)?.planningProposal;
  if (!project || proposal?.id !== proposalId) throw new Error("拆场提案不存在，请重新生成");
  // Comes before the fingerprint check, because adopting a plan can itself change the fingerprint,
  // and a repeated request would then be refused as stale.
  if (proposal.status === "applied") return project;
  if (dramaEpisodeFingerprint(project, episodeId) !== proposal.sourceFingerprint) {
    throw new Error("本集草稿或设定已发生变化，请重新生成拆场提案");
  }
  const planned = applyDramaEpisodePlan(project, episodeId, proposal);
  replaceDramaProject(host, planned);
  host.schedulePersist();
  return planned;
}

/** Returns the project with the plan's scenes and shots, checked. The given one stays as it is. */
export function applyDramaEpisodePlan(
  stored: DramaProjectDocument,
  episodeId: string,
  proposal: DramaEpisodePlanningProposal,
): DramaProjectDocument {
  validateDramaEpisodePlan(stored, episodeId, proposal);
  const project = copyPlainData(stored);
  // Has to run before shots and cut change, while the copy still matches the stored project.
  rememberDramaDelivery(project);
  const changed = writePlannedShots(project, proposal.shots);

  const episode = project.episodes.find(({ id }) => id === episodeId)!;
  // Shots that the plan leaves out disappear from the episode's list only; they remain in
  // `project.shots`.
  episode.shotIds = proposal.shots.map(({ id }) => id);
  episode.structure = copyPlainData(proposal.structure);
  episode.planningProposal = { ...copyPlainData(proposal), status: "applied" };

  // A clip of a shot that now shows something else leaves the cut.
  const { timeline, delivery } = project;
  // With takes for s1, s2 and s3 and a change to s2, the takes of s1 and s3 go on to the
  // selection.
  const adopted = new Map([...adoptedTakes(project)].filter(([shotId]) => !changed.has(shotId)));
  // Limited to episodes already on the timeline, so adopting a plan doesn't bring its episode into
  // the cut.
  const inCut = project.episodes.filter(({ id }) => timeline.episodeIds.includes(id));
  const takes = selectAdoptedTakes(project, adopted, inCut);
  if (takes.length > 0) adoptCut(project, takes, timeline.fps ?? DRAMA_FPS);
  else emptyCut(project);
  sumDurations(project);
  // The cut was rebuilt, so an existing output no longer counts as final. Without an output the
  // status stays.
  if (delivery.outputUri) delivery.status = "draft";
  return parseDramaProjectDocument(project);
}

/** Returns the ids of the shots that were there and are different now. */
function writePlannedShots(project: DramaProjectDocument, planned: readonly DramaShot[]): Set<string> {
  // New shots are added but not reported as changed, since no earlier take can belong to them.
  const existing = new Map(project.shots.map((shot) => [shot.id, shot]));
  const changed = new Set<string>();
  for (const plan of planned) {
    const shot = existing.get(plan.id);
    if (!shot) {
      project.shots.push(copyPlainData(plan));
      continue;
    }
    const { prompt, subtitle, durationMs } = plan;
    // One difference is enough: 5000 ms becoming 10000 ms with the same prompt marks the shot as
    // changed.
    const isSame = shot.prompt === prompt && shot.subtitle === subtitle && shot.durationMs === durationMs;
    if (isSame) continue;
    changed.add(shot.id);
    // A shot without attempts has no old clip to look at again, so it gets no note.
    if (shot.generationAttemptIds.length > 0) {
      shot.reviewReason = "拆场提案更新了镜头，请复核旧片段是否仍符合新稿";
    }
    // Takes over just these three members. The shot keeps its attempts and references, and
    // validation has already refused a plan with other references.
    Object.assign(shot, { prompt, subtitle, durationMs });
  }
  return changed;
}
