import type { DramaGenerationAttempt, DramaProjectDocument, DramaShot } from "./project-records.ts";
import { dramaRatio, shotsOfEpisode } from "./reading-rules.ts";
import { sameShot, sameShots } from "./same-shot.ts";

type Project = Readonly<Pick<DramaProjectDocument, "episodes" | "shots" | "generationAttempts" | "quickProduction">>;

/**
 * The shots of a quick film that the next confirmation pays for: the page quotes exactly these, and the host generates
 * exactly these. A retry takes the shots as they were approved, whatever the user has edited since.
 */
export function shotsToGenerate(project: Project, retry = false): DramaShot[] {
  const approved = (retry && project.quickProduction?.snapshot.shots) || quickShots(project);
  // Any of its videos will do: a text that the user has gone back to is paid for already.
  return approved.filter((shot) => !project.generationAttempts.some((attempt) => serves(attempt, shot)));
}

/** True once the shots of a film differ from those that were approved with its price. They then need another approval. */
export function isQuickFilmEdited(project: Project & Readonly<Pick<DramaProjectDocument, "ratio">>): boolean {
  const approved = project.quickProduction?.snapshot;
  return !!approved && !(approved.ratio === dramaRatio(project) && sameShots(approved.shots, quickShots(project)));
}

/** A quick film is one episode. */
export const quickShots = (project: Readonly<Pick<DramaProjectDocument, "episodes" | "shots">>): DramaShot[] =>
  project.episodes[0] ? shotsOfEpisode(project, project.episodes[0]) : [];

/** Older attempts don't tell what they were made from; they count as made from the shot. */
const serves = ({ shotId, status, submittedShot }: DramaGenerationAttempt, shot: DramaShot) =>
  shotId === shot.id &&
  ["succeeded", "queued", "running"].includes(status) &&
  (!submittedShot || sameShot(submittedShot, shot));
