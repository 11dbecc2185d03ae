import type { DramaGenerationAttempt, DramaProjectDocument, DramaShot } from "./project-records.ts";
import { dramaRatio, latestAttempt, shotsOfEpisode } from "./reading-rules.ts";
import { sameShot, sameShots } from "./same-shot.ts";

type Project = Readonly<Pick<DramaProjectDocument, "episodes" | "shots" | "generationAttempts" | "quickProduction">>;

/**
 * The shots of a quick film that the next confirmation pays for: the page quotes exactly these, and the host generates
 * exactly these. A retry takes the shots as they were approved, whatever the user has edited since.
 */
export function shotsToGenerate(project: Project, retry = false): DramaShot[] {
  const shots = quickShots(project);
  if (!retry) return shots.filter((shot) => needsVideo(shot, latestAttempt(project, shot.id)));
  const approved = project.quickProduction?.snapshot.shots ?? shots;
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

function needsVideo(shot: DramaShot, latest: DramaGenerationAttempt | undefined): boolean {
  if (!latest || latest.status === "failed" || latest.status === "cancelled") return true;
  return latest.status === "succeeded" && !isOrderOf(latest, shot);
}

const serves = (attempt: DramaGenerationAttempt, shot: DramaShot) =>
  attempt.shotId === shot.id && ["succeeded", "queued", "running"].includes(attempt.status) && isOrderOf(attempt, shot);

/** Older attempts don't tell what they were made from; they count as made from the shot. */
const isOrderOf = ({ submittedShot }: DramaGenerationAttempt, shot: DramaShot) =>
  !submittedShot || sameShot(submittedShot, shot);
