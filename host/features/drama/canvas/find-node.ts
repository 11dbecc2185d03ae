/*
 * Finds a canvas node together with its project, either as undefined or as an error when one is
 * lacking. The node is the very object in the project's canvas, so callers change the project by
 * changing it.
 */
import type { DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InDramaCanvasNode } from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";

export interface NodeInProject {
  project: DramaProjectDocument;
  node: DramaCanvasNode;
}

/** A save of the canvas or the project replaces the records: look them up again after every wait. */
export function findCanvasNode(
  host: CorvantaBackendHost,
  { projectId, nodeId }: InDramaCanvasNode,
): NodeInProject | undefined {
  const project = dramaProject(host, projectId);
  const node = project?.canvas?.nodes.find(({ id }) => id === nodeId);
  // Both or nothing: a project whose canvas or node is missing gives undefined too.
  return project && node && { project, node };
}

export function requireCanvasNode(
  host: CorvantaBackendHost,
  place: InDramaCanvasNode,
  message = "Canvas node not found",
): NodeInProject {
  const found = findCanvasNode(host, place);
  if (!found) throw new Error(message);
  return found;
}
