// Moves chosen shots from one revision of an asset to another.
import type {
  DramaAssetChangePreview,
  DramaAssetChangeTarget,
  DramaAssetRevision,
} from "../../../../shared/drama/asset-records.ts";
import type { DramaEpisode, DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import type { DramaAssetChangeOrder } from "../../../../shared/drama/requests.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { parseDramaProjectDocument } from "../document/project-document.ts";
import { sha256Of } from "../projects/identifiers.ts";
import { addRevision } from "./add-revision.ts";

/**
 * Counted in UTF-16 units, as slice does, and applied to the prompt alone, not to the position
 * before it.
 */
const LABEL_CHARACTERS = 36;

export function previewDramaAssetChange(
  projects: readonly DramaProjectDocument[],
  fromRevisionId: string,
  toRevisionId: string,
): DramaAssetChangePreview {
  // Makes one target for each episode that has at least one shot with the old revision. The empty
  // array makes flatMap leave out the other episodes.
  const affected = projects.flatMap((project) =>
    project.episodes.flatMap((episode) => {
      const shots = shotsWith(project, episode, fromRevisionId);
      return shots.length > 0 ? { target: targetOf(project, episode, shots), episode, shots } : [];
    }),
  );
  // The text is compared with that of the confirmed change, so whatever the user has judged by belongs in it.
  const drafts = affected.map(({ target, episode: { assetNotes: notes }, shots }) => ({
    ...target,
    notes,
    shots: shots.map(({ id, prompt, subtitle, assetRevisionIds: references, referenceBindings: bindings }) => ({
      id,
      prompt,
      subtitle,
      references,
      bindings,
    })),
  }));
  // The fingerprint covers more than the targets show. A changed subtitle, note or reference
  // binding alters it although every label stays the same.
  return {
    targets: affected.map(({ target }) => target),
    fingerprint: sha256Of(JSON.stringify({ fromRevisionId, toRevisionId, drafts })),
  };
}

/** Returns all projects, checked; the given ones stay as they are. */
export function applyDramaAssetChange(
  projects: readonly DramaProjectDocument[],
  replacement: DramaAssetRevision,
  { fromRevisionId, toRevisionId, fingerprint, targets }: DramaAssetChangeOrder,
): DramaProjectDocument[] {
  // The preview is made again from the projects as they are now. If anything in it has changed
  // since the user chose, the fingerprints differ and nothing is applied.
  const preview = previewDramaAssetChange(projects, fromRevisionId, toRevisionId);
  if (preview.fingerprint !== fingerprint) throw new Error("项目引用已发生变化，请刷新后重新选择");
  if (!Array.isArray(targets) || targets.length === 0) throw new Error("请选择要更新的镜头");
  checkTargets(targets, preview.targets);

  // Copied only after all checks have passed. Everything below writes to the copy.
  const changed = copyPlainData([...projects]);
  for (const { projectId, episodeId, shotIds } of targets) {
    // This lookup and the one for the episode can't fail, because checkTargets has matched each
    // pair with a target of the fresh preview.
    const project = changed.find(({ id }) => id === projectId)!;
    // Several targets may name the same project; the first adds the revision and the later ones
    // find it there.
    addRevision(project, replacement);
    moveNote(project.episodes.find(({ id }) => id === episodeId)!, fromRevisionId, toRevisionId);
    for (const shot of project.shots) {
      if (!shotIds.includes(shot.id)) continue;
      moveReferences(shot, fromRevisionId, toRevisionId);
      shot.reviewReason = `${replacement.name}的设定已更新，请检查镜头连续性。已有生成结果保留。`;
    }
  }
  // Projects without a target are parsed as well. One that fails makes the whole call throw, so no
  // partly changed list is returned.
  return changed.map(parseDramaProjectDocument);
}

/**
 * Follows the order of the episode and not that of the project's shots. An id without a shot is
 * left out.
 */
function shotsWith(project: DramaProjectDocument, episode: DramaEpisode, revisionId: string): DramaShot[] {
  const shots = new Map(project.shots.map((shot) => [shot.id, shot]));
  return episode.shotIds.flatMap((id) => {
    const shot = shots.get(id);
    return shot?.assetRevisionIds.includes(revisionId) ? shot : [];
  });
}

function targetOf(
  project: DramaProjectDocument,
  episode: DramaEpisode,
  shots: readonly DramaShot[],
): DramaAssetChangeTarget {
  const labels = shots.map(({ id, prompt }) => {
    // The position is that in the whole episode: if only its third shot is affected, the label
    // still says "03".
    const position = String(episode.shotIds.indexOf(id) + 1).padStart(2, "0");
    return [id, `镜头 ${position} · ${prompt.slice(0, LABEL_CHARACTERS)}`];
  });
  return {
    projectId: project.id,
    projectTitle: project.title,
    episodeId: episode.id,
    episodeTitle: episode.title,
    shotIds: shots.map(({ id }) => id),
    shotLabels: Object.fromEntries(labels),
  };
}

function checkTargets(targets: DramaAssetChangeOrder["targets"], offered: readonly DramaAssetChangeTarget[]): void {
  const named = new Set<string>();
  for (const { projectId, episodeId, shotIds } of targets) {
    // Projects and episodes are matched as a pair, so an episode id is accepted only under its own
    // project.
    const offer = offered.find((target) => target.projectId === projectId && target.episodeId === episodeId);
    if (!offer || !Array.isArray(shotIds) || shotIds.length === 0) throw new Error("更新范围无效");
    for (const shotId of shotIds) {
      // The episode is left out of the key on purpose: a shot listed by two episodes is one record
      // in the project and may be chosen only once. JSON keeps the two ids apart whatever
      // characters they contain.
      const key = JSON.stringify([projectId, shotId]);
      if (!offer.shotIds.includes(shotId) || named.has(key)) throw new Error("镜头已变化或被重复选择");
      named.add(key);
    }
  }
}

/** The old note stays for the shots that keep the old revision. */
function moveNote({ assetNotes }: DramaEpisode, from: string, to: string): void {
  if (!assetNotes || !Object.hasOwn(assetNotes, from) || !assetNotes[from]) return;
  // A note that the new revision already has wins over the old one; an empty one counts as none.
  if (!Object.hasOwn(assetNotes, to) || !assetNotes[to]) assetNotes[to] = assetNotes[from];
}

function moveReferences(shot: DramaShot, from: string, to: string): void {
  const moved = (id: string) => (id === from ? to : id);
  // A shot that already had both revisions would now name the new one twice, so the Set folds
  // [old, new] into [new].
  shot.assetRevisionIds = [...new Set(shot.assetRevisionIds.map(moved))];
  const uses = new Set<string>();
  shot.referenceBindings = shot.referenceBindings
    ?.map((binding) => ({ ...binding, assetRevisionId: moved(binding.assetRevisionId) }))
    .filter(({ role, assetRevisionId }) => {
      // After the move two bindings can have the same role and revision, and the first is kept.
      // The same revision in another role stays.
      const use = `${role} ${assetRevisionId}`;
      return !uses.has(use) && uses.add(use);
    });
}
