import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { firstDelivery } from "./compile-project.ts";

/** Everything of the template but what was generated from it. `project` brings the new project's own idea and ids. */
export function projectFromTemplate(
  template: DramaProjectDocument,
  project: Pick<DramaProjectDocument, "id" | "title" | "creationMode" | "brief" | "ratio">,
): DramaProjectDocument {
  const copy = copyPlainData(template);
  const { id, episodeIds, durationMs } = copy.timeline;
  Object.assign(copy, {
    ...project,
    generationAttempts: [],
    generationLogs: [],
    authoringTasks: [],
    authoringProposals: [],
    takes: [],
    deliveryHistory: [],
    timeline: { id, episodeIds, durationMs },
    delivery: firstDelivery(id),
  });
  delete copy.quickProduction;
  for (const shot of copy.shots) shot.generationAttemptIds = [];
  if (copy.episodes[0]) copy.episodes[0].title = copy.title;
  // A node that kept its paid task would wait for the other project's image for ever.
  const revisions = new Set(copy.assetRevisions.map((revision) => revision.id));
  for (const node of copy.canvas?.nodes ?? []) {
    delete node.jobId;
    delete node.velmoraImageTask;
    delete node.errorMessage;
    node.status = revisions.has(node.assetRevisionId ?? "") ? "succeeded" : "draft";
  }
  if (isRecord(copy.structure?.story)) Object.assign(copy.structure.story, { id: copy.id, title: copy.title });
  return copy;
}
