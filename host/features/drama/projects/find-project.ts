import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/**
 * The stored document, which its writers change in place. Several operations replace it: after every wait look the project,
 * and whatever of it you hold, up again.
 */
export const dramaProject = (host: CorvantaBackendHost, projectId: string): DramaProjectDocument | undefined =>
  host.promptCorvantaDramaProjects.projects.find(({ id }) => id === projectId);

/** Puts a checked copy in the place of the stored document. */
export function replaceDramaProject(host: CorvantaBackendHost, project: DramaProjectDocument): void {
  const { projects } = host.promptCorvantaDramaProjects;
  const index = projects.findIndex(({ id }) => id === project.id);
  if (index >= 0) projects[index] = project;
}
