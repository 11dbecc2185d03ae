/*
 * Resolves a request to a stored project and one of its episodes. Its callers do this before they
 * start a task, so a wrong choice leaves no failed task behind.
 */
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { MaybeInDramaEpisode } from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";

/** The episode that a request names, or the project's only one. */
export function chosenEpisode(
  host: CorvantaBackendHost,
  { projectId, episodeId }: MaybeInDramaEpisode,
  noneChosen: string,
): { project: DramaProjectDocument; episode: DramaEpisode } {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  const { episodes } = project;
  const only = episodes.length === 1 ? episodes[0] : undefined;
  // An unknown id is an error even in a project with one episode; the fallback is for an absent
  // id.
  const episode = episodeId === undefined ? only : episodes.find(({ id }) => id === episodeId);
  if (!episode) throw new Error(noneChosen);
  return { project, episode };
}
