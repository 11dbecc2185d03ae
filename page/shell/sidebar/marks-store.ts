import type { ProjectMeta, ThreadMeta } from "../state/sidebar.ts";
import { state } from "../state.ts";

export const threadMeta = (sessionId: string): ThreadMeta => state.threadMeta[sessionId] ?? {};

export function updateThreadMeta(sessionId: string, change: ThreadMeta): void {
  state.threadMeta = { ...state.threadMeta, [sessionId]: { ...threadMeta(sessionId), ...change } };
}

export const projectMeta = (path: string): ProjectMeta => state.projectMeta[path] ?? {};

export function updateProjectMeta(path: string, change: ProjectMeta): void {
  state.projectMeta = { ...state.projectMeta, [path]: { ...projectMeta(path), ...change } };
}
