import type { DramaShotCandidate } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";

/** Gives shots of the project new texts; nothing else of them changes. A film made from other texts is no longer current. */
export function writeShotTexts(project: DramaProjectDocument, texts: readonly DramaShotCandidate[]): void {
  const written = new Map(texts.map((text) => [text.shotId, text]));
  const shots = project.shots.filter(({ id }) => written.has(id));
  const isChanged = shots.some((shot) => {
    const { prompt, subtitle } = written.get(shot.id)!;
    return shot.prompt !== prompt || shot.subtitle !== subtitle;
  });
  if (isChanged) {
    rememberDramaDelivery(project);
    if (project.delivery.outputUri) project.delivery.status = "draft";
  }
  for (const shot of shots) {
    const { prompt, subtitle } = written.get(shot.id)!;
    shot.prompt = prompt;
    if (subtitle === undefined) delete shot.subtitle;
    else shot.subtitle = subtitle;
  }
}
