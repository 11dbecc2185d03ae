import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaRatio, episodeBrief, episodeNotes, episodeStructure } from "../../../../shared/drama/reading-rules.ts";

/** All of an episode that the AI plans and checks from. How often its shots were generated isn't part of it. */
export function dramaEpisodeAuthoringContext(project: DramaProjectDocument, episodeId: string) {
  const episode = project.episodes.find(({ id }) => id === episodeId);
  if (!episode) throw new Error("本集不存在");
  const shots = new Map(project.shots.map((shot) => [shot.id, shot]));
  return {
    title: project.title,
    ratio: dramaRatio(project),
    brief: episodeBrief(project, episode),
    episodeId,
    structure: episodeStructure(project, episode),
    assetNotes: episode.assetNotes,
    settlement: episodeNotes(project, episode),
    shots: episode.shotIds.map((id) => {
      const shot = shots.get(id);
      return shot && { ...shot, generationAttemptIds: [] };
    }),
    assets: project.assetRevisions.map(({ id, assetId, name, kind, roles, bible }) => {
      return { id, assetId, name, kind, roles, bible };
    }),
  };
}
