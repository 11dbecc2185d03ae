/*
 * Finds a project and one of its shots for both save operations, and throws the same error
 * whichever of the two is absent, so callers go on with both in hand.
 */
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";

export function directedShot(
  host: CorvantaBackendHost,
  projectId: string,
  shotId: string,
): { project: DramaProjectDocument; shot: DramaShot } {
  const project = dramaProject(host, projectId);
  const shot = project?.shots.find(({ id }) => id === shotId);
  if (!project || !shot) throw new Error("项目或镜头不存在");
  return { project, shot };
}
