/*
 * Decides whether a plan fits the project and throws at the first thing that doesn't, changing
 * nothing. The structure and its asset references come first, then each shot.
 */
import type { DramaEpisodePlanningProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { idsOf } from "../document/field-checks.ts";
import { validateDramaShotReferences } from "../document/shot-references.ts";
import { parsePromptCorvantaDramaStructure } from "../document/structure.ts";

/** Fails unless the plan can be adopted into the project as it is now. */
export function validateDramaEpisodePlan(
  project: DramaProjectDocument,
  episodeId: string,
  { shots, structure }: DramaEpisodePlanningProposal,
): void {
  const { characters, locations, styles } = parsePromptCorvantaDramaStructure(structure);
  const revisions = idsOf(project.assetRevisions);
  // Settings may name an asset or one of its revisions; shots, checked further down, may name
  // revisions only.
  const assets = new Set(project.assetRevisions.flatMap(({ id, assetId }) => [id, assetId]));
  for (const { referenceAssetIds } of [...characters, ...locations, ...styles]) {
    if (!referenceAssetIds.every((id) => assets.has(id))) throw new Error("AI场次设定引用了不存在的资产");
  }

  const existing = new Map(project.shots.map((shot) => [shot.id, shot]));
  // An episode that isn't found gives an empty set, so any shot already in the project is then
  // refused.
  const ofEpisode = new Set(project.episodes.find(({ id }) => id === episodeId)?.shotIds);
  for (const shot of shots) {
    const stored = existing.get(shot.id);
    if (stored && !ofEpisode.has(shot.id)) throw new Error("AI镜头ID与其他集或历史镜头冲突");
    const { assetRevisionIds: references } = shot;
    if (!references.every((id) => revisions.has(id))) throw new Error("AI镜头引用了不存在的资产");
    // Order counts, so `[a, b]` against `[b, a]` is refused. Adoption doesn't copy references to
    // existing shots, and a difference would otherwise be lost silently.
    if (stored && !isSameList(stored.assetRevisionIds, references)) {
      throw new Error("拆场提案不能自动替换已有镜头的参考资产");
    }
    validateDramaShotReferences(shot, project.assetRevisions);
  }
}

export const isSameList = (left: readonly string[], right: readonly string[]): boolean =>
  left.length === right.length && left.every((entry, index) => entry === right[index]);
