// The marks and the order that the user gave to threads and workspaces. No other part of the application knows them:
// they live in the page's own storage.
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

export const persistThreadMeta = (): void => localStorage.setItem(threadsKey, JSON.stringify(state.threadMeta));

export const projectMeta = (path: string): ProjectMeta => state.projectMeta[path] ?? {};

export function updateProjectMeta(path: string, change: ProjectMeta): void {
  state.projectMeta = { ...state.projectMeta, [path]: { ...projectMeta(path), ...change } };
  persistProjectMeta();
}

export const persistProjectMeta = (): void => localStorage.setItem(projectsKey, JSON.stringify(state.projectMeta));

/** The place that the user gave to a thread or a workspace, else the given one. */
export const placeOf = ({ order }: { order?: number }, otherwise: number): number =>
  Number.isFinite(order) ? (order as number) : otherwise;

function storedRecord<Mark extends object>(key: string): Record<string, Mark> {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? "{}");
    if (stored && typeof stored === "object" && !Array.isArray(stored)) return stored as Record<string, Mark>;
  } catch (error) {
    // Without its marks the list is still complete.
    console.error(`The sidebar's marks in ${key} could not be read:`, error);
  }
  return {};
}
