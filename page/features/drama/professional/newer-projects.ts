import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InnerCanvas } from "./inner-canvas.ts";

type Project = DramaProjectDocument;

/** Takes a newer list of all projects. What the user edits in the open one stays, unless the AI has just finished it. */
export function takeProjects(canvas: InnerCanvas, projects: readonly Project[]): void {
  if (canvas.closed) return;
  canvas.projects = projects.filter(({ id }) => !canvas.isDeleted(id)).map((project) => canvas.withoutDeleted(project));
  const { draft } = canvas;
  const newer = canvas.projects.find(({ id }) => id === draft?.id);
  if (!draft || !newer) {
    canvas.update();
    return;
  }
  const finished = finishedTasks(newer).filter((id) => !finishedTasks(draft).includes(id));
  const { authoring } = canvas.rooms;
  const isEdited = canvas.isDirty || canvas.isSaving;
  if (isEdited) authoring.markPreserved(finished);
  // A request of this canvas takes its own result.
  if (isEdited || finished.length === 0 || authoring.isAsking(draft.id)) canvas.merge(newer);
  else takeProject(canvas, newer);
}

/** Takes a newer document of the open project: whole, if another changed the user's part and nothing is unsaved here. */
export function takeProject(canvas: InnerCanvas, project: Project): void {
  if (!canvas.accepts(project.id)) return;
  const isEdited = canvas.isDirty || canvas.isSaving;
  if (isEdited || !canvas.current.isChangedElsewhere(canvas.withoutDeleted(project))) canvas.merge(project);
  else canvas.takeWhole(project);
}

const finishedTasks = ({ authoringTasks = [] }: Project): string[] =>
  authoringTasks.filter(({ status }) => status === "succeeded").map(({ id }) => id);
