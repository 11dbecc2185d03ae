/*
 * Ties the calls that turn picked files, paths, uploads and the clipboard into prompt attachments
 * to their channels, along with image reading and the folder tree. The ways of attaching end in
 * the same snapshot type, so the composer can treat their results alike.
 */
import type { PromptAttachmentSnapshot } from "../../shared/session/queue/submission.ts";
import type { WorkspaceTreeEntry } from "../../shared/workspace/workspace-tree.ts";
import { request } from "../members.ts";

/**
 * Looked up in the snapshot type, so a source added there is accepted here without a second list.
 */
type Source = PromptAttachmentSnapshot["source"];

/** A file that has no path on disk, such as a pasted picture. */
export interface AttachmentUpload {
  name: string;
  mimeType: string | null;
  /**
   * Either form holds the same content: `[72, 105]` and a `Uint8Array` of 72 and 105 are both the
   * text "Hi". The type doesn't keep a plain number within 0 to 255.
   */
  bytes: Uint8Array | number[];
}

export interface AttachmentPickOptions {
  /** "general" asks first whether files or folders are wanted. */
  mode: "general" | "file" | "directory" | "image";
  multiple?: boolean;
}

export const attachmentMembers = {
  pickComposerAttachments: request<
    [workspacePath: string | null, options: AttachmentPickOptions],
    PromptAttachmentSnapshot[]
  >("workspace:pick-composer-attachments"),
  resolveComposerAttachments: request<[paths: string[], source: Source], PromptAttachmentSnapshot[]>(
    "workspace:resolve-composer-attachments",
  ),
  materializeComposerAttachments: request<[files: AttachmentUpload[], source: Source], PromptAttachmentSnapshot[]>(
    "workspace:materialize-composer-attachments",
  ),
  readClipboardImageAttachment: request<[], PromptAttachmentSnapshot | null>(
    "workspace:read-clipboard-image-attachment",
  ),
  readClipboardFileAttachments: request<[], PromptAttachmentSnapshot[]>("workspace:read-clipboard-file-attachments"),
  readImageDataUrl: request<[path: string], string>("workspace:read-image-data-url"),
  readImageThumbnail: request<[path: string, edge?: number], string>("workspace:read-image-thumbnail"),
  getWorkspaceTree: request<[tree: { workspacePath: string; maxDepth: number }], WorkspaceTreeEntry[]>(
    "workspace:get-workspace-tree",
  ),
};
