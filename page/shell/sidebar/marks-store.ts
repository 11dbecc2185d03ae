// The marks and the order that the user gave to threads and workspaces. No other part of the application knows them:
// they live in the page's own storage.
import { readStoredJson, writeStoredJson } from "../../controls/stored-value.ts";
import type { ProjectMeta, ThreadMeta } from "../state/sidebar.ts";
import { state } from "../state.ts";

const threadsKey = "corvanta.thread-meta";
const projectsKey = "corvanta.project-meta";

/** Brings back the marks of the last run. */
export function loadMarks(): void {
  state.threadMeta = storedRecord(threadsKey);
  state.projectMeta = storedRecord(projectsKey);
}

export const threadMeta = (sessionId: string): ThreadMeta => state.threadMeta[sessionId] ?? {};

export function updateThreadMeta(sessionId: string, change: ThreadMeta): void {
  state.threadMeta = { ...state.threadMeta, [sessionId]: { ...threadMeta(sessionId), ...change } };
  persistThreadMeta();
}

export function removeThreadMeta(sessionId: string): void {
  const { [sessionId]: _removed, ...others } = state.threadMeta;
  state.threadMeta = others;
  persistThreadMeta();
}

export const persistThreadMeta = (): void => void writeStoredJson(threadsKey, state.threadMeta);

export const projectMeta = (path: string): ProjectMeta => state.projectMeta[path] ?? {};

export function updateProjectMeta(path: string, change: ProjectMeta): void {
  state.projectMeta = { ...state.projectMeta, [path]: { ...projectMeta(path), ...change } };
  persistProjectMeta();
}

export const persistProjectMeta = (): void => void writeStoredJson(projectsKey, state.projectMeta);

/** The place that the user gave to a thread or a workspace, else the given one. */
export const placeOf = ({ order }: { order?: number }, otherwise: number): number =>
  Number.isFinite(order) ? (order as number) : otherwise;

function storedRecord<Mark extends object>(key: string): Record<string, Mark> {
  const stored = readStoredJson(key);
  return stored && typeof stored === "object" && !Array.isArray(stored) ? (stored as Record<string, Mark>) : {};
}
