import { commandWorkspaceKey, displayNameForPath, distinctNames } from "../../../../shared/paths.ts";
import type { RecentProject } from "../../../../shared/workspace/workspace-context.ts";
import { defaultWorkspacePathForBootstrap } from "../../chrome/names.ts";
import { state } from "../../state.ts";
import { persistProjectMeta, placeOf, projectMeta } from "../marks-store.ts";

/**
 * The folders in which the user works, in the sidebar's order: the host's projects and those of the recent threads, but
 * neither the default workspace nor what the user removed. Folders in which no thread was ever started are left out unless
 * asked for.
 */
export function sidebarProjects(includeUnstartedProjects = false): RecentProject[] {
  const { recentProjects = [], recentSessions = [] } = state.bootstrap ?? {};
  const projects = [...recentProjects];
  const listed = new Set(recentProjects.map(({ path }) => commandWorkspaceKey(path)));
  const worked = new Set<string>();
  for (const { workspacePath, workspaceName } of recentSessions) {
    const key = commandWorkspaceKey(workspacePath);
    worked.add(key);
    if (key === "" || listed.has(key)) continue;
    listed.add(key);
    projects.push({ path: workspacePath.trim(), name: workspaceName });
  }

  const defaultKey = commandWorkspaceKey(defaultWorkspacePathForBootstrap(state.bootstrap));
  const kept = new Map<string, RecentProject>();
  for (const project of projects) {
    const key = commandWorkspaceKey(project.path);
    const isStarted = includeUnstartedProjects || project.hasSession !== false || worked.has(key);
    if (key === "" || key === defaultKey || kept.has(key) || !isStarted) continue;
    if (!projectMeta(project.path).removed) kept.set(key, project);
  }
  const shown = [...kept.values()];
  // A folder keeps its place once it was shown, also when work in another one changes the host's order.
  if (!includeUnstartedProjects) ensureWorkspaceOrder(shown.map(({ path }) => path));
  const names = distinctNames(shown.map(({ path }) => path));
  return shown.sort(compareWorkspaceGroups).map((project) => ({ ...project, name: names.get(project.path)! }));
}

/** As the sidebar calls the folder; empty without one. */
export const projectName = (path: string): string => projectSummaryForPath(path)?.name ?? displayNameForPath(path);

export function projectSummaryForPath(path: string): RecentProject | undefined {
  const key = commandWorkspaceKey(path);
  return key === "" ? undefined : sidebarProjects(true).find((project) => commandWorkspaceKey(project.path) === key);
}

/** Gives workspaces that have no place yet the places before all others. */
export function ensureWorkspaceOrder(paths: readonly string[]): void {
  const hasOrder = (path: string) => Number.isFinite(projectMeta(path).order);
  const unordered = [...new Set(paths.map((path) => path.trim()))].filter((path) => path !== "" && !hasOrder(path));
  if (unordered.length === 0) return;
  const first = Math.min(0, ...Object.values(state.projectMeta).map((mark) => placeOf(mark, 0)));
  reorderSidebarWorkspaces(unordered, first - unordered.length);
}

/** Makes the given sequence the saved one. The caller draws. */
export function reorderSidebarWorkspaces(paths: readonly string[], first = 0): void {
  const ordered = paths.map((path, index) => [path, { ...projectMeta(path), order: first + index }]);
  state.projectMeta = { ...state.projectMeta, ...Object.fromEntries(ordered) };
  persistProjectMeta();
}

export function compareWorkspaceGroups(left: { path: string }, right: { path: string }): number {
  const [one, other] = [projectMeta(left.path), projectMeta(right.path)];
  const last = Number.MAX_SAFE_INTEGER;
  return Number(other.pinned ?? false) - Number(one.pinned ?? false) || placeOf(one, last) - placeOf(other, last);
}
