import type { DramaEpisode } from "../../../../shared/drama/project-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { dramaEpisodeFingerprint } from "./episode-fingerprint.ts";

/** The stored episode that a text was made for. Fails if it is gone or has changed since. */
export function unchangedEpisode(
  host: CorvantaBackendHost,
  projectId: string,
  { episodeId, sourceFingerprint }: { episodeId: string; sourceFingerprint: string },
  stale: string,
): DramaEpisode {
  const project = dramaProject(host, projectId);
  const episode = project?.episodes.find(({ id }) => id === episodeId);
  if (!project || !episode || dramaEpisodeFingerprint(project, episodeId) !== sourceFingerprint) throw new Error(stale);
  return episode;
}
