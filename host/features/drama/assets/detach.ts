/*
 * Removes one asset revision from a project document in place: from its revisions, shots,
 * episodes, structure and canvas. Ids are compared as whole revision ids, so other revisions of
 * the same asset stay. Nothing is returned or saved here; the caller has to persist the project.
 */
import type { DramaEpisodePlanningProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { structureReferencesAsset } from "../../../../shared/media/asset-references.ts";
import { removeDramaStructureAssetReference } from "../projects/compile-structure.ts";

/** Takes the revision out of whatever of the project can refer to it. Finished videos and films stay. */
export function detachRevision(project: DramaProjectDocument, revisionId: string): void {
  const isOther = (id: string) => id !== revisionId;
  project.assetRevisions = project.assetRevisions.filter(({ id }) => isOther(id));
  for (const shot of project.shots) {
    shot.assetRevisionIds = shot.assetRevisionIds.filter(isOther);
    // A missing list stays undefined and an emptied one stays []. `attachPromptCorvantaDramaAsset`
    // tells the two apart.
    shot.referenceBindings = shot.referenceBindings?.filter(({ assetRevisionId }) => isOther(assetRevisionId));
  }
  for (const episode of project.episodes) detachFromEpisode(episode, revisionId);
  removeDramaStructureAssetReference(project.structure, revisionId);
  for (const node of project.canvas?.nodes ?? []) {
    node.referenceAssetRevisionIds = node.referenceAssetRevisionIds.filter(isOther);
    // Nodes that merely refer to the revision are done after the filter above; the rest concerns
    // nodes whose own asset it is.
    if (node.assetRevisionId !== revisionId) continue;
    delete node.assetRevisionId;
    // Without its asset a node can't go on counting as succeeded. Other states are kept.
    if (node.status === "succeeded") node.status = "draft";
  }
}

function detachFromEpisode(episode: DramaEpisode, revisionId: string): void {
  if (episode.assetNotes) delete episode.assetNotes[revisionId];
  if (episode.canvas) delete episode.canvas.positions[revisionId];
  // The proposal is dropped as a whole, since its shots or structure would still carry the
  // reference.
  if (episode.planningProposal && refersTo(episode.planningProposal, revisionId)) delete episode.planningProposal;
  removeDramaStructureAssetReference(episode.structure, revisionId);
}

const refersTo = ({ shots, structure }: DramaEpisodePlanningProposal, revisionId: string) =>
  shots.some(({ assetRevisionIds }) => assetRevisionIds.includes(revisionId)) ||
  structureReferencesAsset(structure, revisionId);
