import { plannedRequests } from "../members.ts";

export const attachmentMembers = plannedRequests("workspace", [
  "getWorkspaceTree",
  "pickComposerAttachments",
  "resolveComposerAttachments",
  "materializeComposerAttachments",
  "readClipboardImageAttachment",
  "readClipboardFileAttachments",
  "readImageDataUrl",
]);
