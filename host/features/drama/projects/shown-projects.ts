import type { DramaProjectList } from "../../../../shared/drama/requests.ts";

/** What the models were told about old videos is a third of a long drama, and no screen shows it. */
export const shownProjects = ({ projects, templates }: DramaProjectList): DramaProjectList => ({
  projects: projects.map((project) => ({
    ...project,
    generationAttempts: project.generationAttempts.map(({ submittedContext, ...attempt }) => attempt),
  })),
  templates,
});
