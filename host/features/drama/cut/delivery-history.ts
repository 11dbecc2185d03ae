import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";

/** Keeps the current film reachable. Whoever changes the cut calls it before the change. */
export function rememberDramaDelivery(project: DramaProjectDocument): void {
  const { delivery, timeline } = project;
  const [episodeId] = timeline.episodeIds;
  const history = project.deliveryHistory ?? [];
  if (!delivery.outputUri || episodeId === undefined || history.some((entry) => entry.delivery.id === delivery.id)) {
    return;
  }
  project.deliveryHistory = [...history, copyPlainData({ episodeId, timeline, delivery })];
}
