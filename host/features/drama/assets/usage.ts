/*
 * Sums up how one project uses an asset revision, from its shots, its canvas nodes and the
 * revisions it holds.
 */
import type { DramaAssetUsage } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";

/** Null for a project that has nothing to do with the revision. */
export function assetUsageIn(project: DramaProjectDocument, revisionId: string): DramaAssetUsage | null {
  const shots = project.shots.filter(({ assetRevisionIds }) => assetRevisionIds.includes(revisionId));
  // A node that both shows the revision and refers to it counts once.
  const nodes = project.canvas?.nodes.filter(
    (node) => node.assetRevisionId === revisionId || node.referenceAssetRevisionIds.includes(revisionId),
  );
  const canvasNodeCount = nodes?.length ?? 0;
  // A revision that is held but used nowhere still gives an answer, with both counts 0.
  const isHeld = project.assetRevisions.some(({ id }) => id === revisionId);
  if (shots.length === 0 && canvasNodeCount === 0 && !isHeld) return null;
  // Episodes are found through their shots alone, so use on the canvas adds no title. Episodes of
  // the same title appear once.
  const episodes = project.episodes.filter(({ shotIds }) => shots.some(({ id }) => shotIds.includes(id)));
  const episodeTitles = [...new Set(episodes.map(({ title }) => title))];
  return { projectId: project.id, title: project.title, episodeTitles, shotCount: shots.length, canvasNodeCount };
}
