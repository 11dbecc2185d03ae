import type { DramaSelectedTake } from "../../../../shared/drama/delivery-records.ts";
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import { buildDramaTimelineDocument } from "./timeline.ts";

/** From each shot to the take that is in the cut. */
export const adoptedTakes = ({ timeline }: DramaProjectDocument): Map<string, string> =>
  new Map(timeline.clips?.map(({ shotId, takeId }) => [shotId, takeId]));

/** The adopted takes that can be cut, in the order of the episodes and their shots. */
export function selectAdoptedTakes(
  project: DramaProjectDocument,
  adopted: ReadonlyMap<string, string>,
  episodes: readonly DramaEpisode[] = project.episodes,
): DramaSelectedTake[] {
  const takes = new Map(project.takes?.map((take) => [take.id, take]));
  return episodes
    .flatMap((episode) => shotsOfEpisode(project, episode))
    .flatMap(({ id, durationMs }) => {
      const take = takes.get(adopted.get(id) ?? "");
      if (take?.shotId !== id || !take.sha256) return [];
      return { shotId: id, takeId: take.id, durationMs, sourceUri: take.uri, sourceSha256: take.sha256 };
    });
}

/** Puts the takes into the project's cut. It keeps its own id and episodes. */
export function adoptCut(
  project: DramaProjectDocument,
  selectedTakes: readonly DramaSelectedTake[],
  fps: number,
): void {
  const { id } = project.timeline;
  const cut = buildDramaTimelineDocument({ id, fps, selectedTakes });
  Object.assign(project.timeline, { fps: cut.fps, durationFrames: cut.durationFrames, clips: cut.clips });
}

export function emptyCut({ timeline }: DramaProjectDocument): void {
  delete timeline.clips;
  delete timeline.fps;
  delete timeline.durationFrames;
}
