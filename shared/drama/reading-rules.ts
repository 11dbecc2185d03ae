// How host and screens read a drama: what an episode or a shot lacks comes from its project or from a default.
import type { DramaRatio } from "./asset-records.ts";
import type {
  DramaEpisode,
  DramaGenerationAttempt,
  DramaProjectDocument,
  DramaShot,
  DramaVideoTier,
} from "./project-records.ts";
import type { DramaSettlementNotes } from "./settlement-sections.ts";
import type { PromptCorvantaDramaStructure } from "./structure-records.ts";

export const DEFAULT_DRAMA_RATIO: DramaRatio = "9:16";
export const DEFAULT_DRAMA_TIER: DramaVideoTier = "H3";
export const DEFAULT_DRAMA_CHANNEL = "cinematic";

type Project<Member extends keyof DramaProjectDocument> = Readonly<Pick<DramaProjectDocument, Member>>;

export const dramaRatio = ({ ratio }: Project<"ratio">): DramaRatio => ratio ?? DEFAULT_DRAMA_RATIO;

/** An episode's empty brief counts: only one that was never written gives way to the project's. */
export const episodeBrief = (project: Project<"brief">, episode: DramaEpisode | undefined): string =>
  episode?.brief ?? project.brief;

export const episodeStructure = (
  project: Project<"structure">,
  episode: DramaEpisode | undefined,
): PromptCorvantaDramaStructure | undefined => episode?.structure ?? project.structure;

/** The project's own notes speak only for an episode that is its only one. */
export function episodeNotes(
  project: Project<"episodes" | "settlement">,
  episode: DramaEpisode | undefined,
): DramaSettlementNotes | undefined {
  if (episode?.settlement) return episode.settlement.notes;
  return project.episodes.length === 1 ? project.settlement?.notes : undefined;
}

export const episodeOfShot = ({ episodes }: Project<"episodes">, shotId: string): DramaEpisode | undefined =>
  episodes.find(({ shotIds }) => shotIds.includes(shotId));

/** In playing order. */
export function shotsOfEpisode({ shots }: Project<"shots">, episode: DramaEpisode): DramaShot[] {
  const byId = new Map(shots.map((shot) => [shot.id, shot]));
  return episode.shotIds.flatMap((id) => byId.get(id) ?? []);
}

export const latestAttempt = (
  { generationAttempts }: Project<"generationAttempts">,
  shotId: string,
): DramaGenerationAttempt | undefined => generationAttempts.findLast((attempt) => attempt.shotId === shotId);

export const shotTier = ({ mode }: DramaShot): DramaVideoTier => mode ?? DEFAULT_DRAMA_TIER;

export const shotChannel = ({ channel }: DramaShot): string => channel ?? DEFAULT_DRAMA_CHANNEL;
