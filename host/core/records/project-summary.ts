/*
 * Turns a workspace path into a name and path pair, where a path that is blank after trimming
 * gives the "No workspace" placeholder.
 */
import { displayNameForPath } from "../../../shared/paths.ts";
import type { ProjectSummary } from "../../../shared/workspace/workspace-context.ts";

export const createEmptyProjectSummary = (): ProjectSummary => ({ name: "No workspace", path: "" });

export function buildProjectSummary(workspacePath: string): ProjectSummary {
  const path = workspacePath.trim();
  return path === "" ? createEmptyProjectSummary() : { name: displayNameForPath(path), path };
}
