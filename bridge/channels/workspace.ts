import type { ProjectSummary } from "../../shared/workspace/workspace-context.ts";
import { request } from "../members.ts";

export type WorkspaceChoice = { cancelled: true } | { cancelled: false; project: ProjectSummary };

export const workspaceMembers = {
  /** With `register` false the folder is only chosen; otherwise it becomes the active project. */
  openWorkspacePicker: request<[options?: { register?: boolean }], WorkspaceChoice>("workspace:open-workspace-picker"),
  selectRecentProject: request<[workspacePath: string], WorkspaceChoice>("workspace:select-recent-project"),
  revealWorkspaceInExplorer: request<[path: string], boolean>("workspace:reveal-workspace-in-explorer"),
};
