import type { PromptAttachmentSnapshot } from "../../shared/session/submission.ts";
import type { RecentProject } from "../../shared/session/workspace-context.ts";
import { plannedRequests, request } from "../members.ts";

export type WorkspaceChoice = { cancelled: true } | { cancelled: false; project: RecentProject };

export const workspaceMembers = {
  openWorkspacePicker: request<[], WorkspaceChoice>("workspace:open-workspace-picker"),
  selectRecentProject: request<[workspacePath: string], WorkspaceChoice>("workspace:select-recent-project"),
  revealWorkspaceInExplorer: request<[path: string], boolean>("workspace:reveal-workspace-in-explorer"),
  ...plannedRequests("workspace", [
    "getWorkspaceTree",
    "searchMentions",
    "pickComposerAttachments",
    "readClipboardImageAttachment",
    "readClipboardFileAttachments",
    "readImageDataUrl",
  ]),
  resolveComposerAttachments: request<[paths: string[], source: string], PromptAttachmentSnapshot[]>(
    "workspace:resolve-composer-attachments",
  ),
  materializeComposerAttachments: request<
    [files: { name: string; mimeType: string | null; bytes: number[] }[], source: string],
    PromptAttachmentSnapshot[]
  >("workspace:materialize-composer-attachments"),
};
