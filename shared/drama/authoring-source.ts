// What the AI's texts for shots were made from. The host stores this text with a proposal, and both sides compare it
// before the proposal is applied, so it must not depend on whose copy of the project is read.
import { canonicalJson } from "../canonical-json.ts";
import type { DramaProjectDocument, DramaShot } from "./project-records.ts";
import { dramaRatio, episodeBrief, shotChannel, shotTier } from "./reading-rules.ts";

export interface AuthoringTarget {
  episodeId: string;
  /** Absent for the whole episode. */
  shotId?: string;
}

type Project = Readonly<Pick<DramaProjectDocument, "brief" | "ratio" | "episodes" | "shots">>;

export function authoringSource(project: Project, { episodeId, shotId }: AuthoringTarget): string {
  const episode = project.episodes.find(({ id }) => id === episodeId);
  const source = (id: string) => {
    const shot = project.shots.find((candidate) => candidate.id === id);
    return shot && shotSource(shot);
  };
  if (shotId !== undefined) {
    return canonicalJson({ inEpisode: episode?.shotIds.includes(shotId) ?? false, shot: source(shotId) });
  }
  return canonicalJson({
    episodeId,
    brief: written(episodeBrief(project, episode)),
    ratio: dramaRatio(project),
    shots: episode?.shotIds.map(source),
  });
}

/** The host trims texts and fills in defaults when it saves; a draft holds them as typed. */
function shotSource(shot: DramaShot) {
  return {
    id: shot.id,
    durationMs: shot.durationMs,
    prompt: written(shot.prompt),
    subtitle: written(shot.subtitle),
    mode: shotTier(shot),
    channel: shotChannel(shot),
    assetRevisionIds: shot.assetRevisionIds,
    referenceMode: shot.referenceMode ?? "reference",
    referenceBindings: shot.referenceBindings,
    directorDocumentUri: shot.directorDocumentUri,
    reviewReason: written(shot.reviewReason),
  };
}

const written = (text: string | undefined) => text?.trim() || undefined;
