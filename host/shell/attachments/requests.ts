/*
 * Connects the attachment requests of the page with the functions that answer them. One call
 * registers the whole set at the door; the handlers add what the page doesn't send, such as the
 * clipboard, the temporary folder and the platform, and the picker reaches the dialogs through a
 * small adapter.
 */
import { attachmentMembers } from "../../../bridge/channels/attachments.ts";
import { hostPlatform } from "../../core/platform.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { PageRequestServices } from "../requests/page-requests.ts";
import { toPromptAttachments } from "./attachment-record.ts";
import { readClipboardFileAttachments, readClipboardImageAttachment } from "./clipboard-files.ts";
import { readImageDataUrl, readImageThumbnail } from "./image-data-url.ts";
import { type PickerDesktop, pickComposerAttachments } from "./picker.ts";
import { materializeComposerAttachments } from "./uploads.ts";
import { MAX_TREE_DEPTH, readWorkspaceTree } from "./workspace-tree.ts";

export function answerAttachmentRequests(door: RequestDoor, { desktop, host, mainWindow }: PageRequestServices): void {
  const { application, clipboard, dialogs } = desktop;
  const { documents, temporary } = application.folders;
  const picker: PickerDesktop = {
    // A getter, so that each pick reads the current language and a change needs no new
    // registration.
    get locale() {
      return host.preferences.language;
    },
    documentsFolder: documents,
    // The window is looked up when the dialog opens, not when the handlers are registered.
    open: (options) => dialogs.open(options, mainWindow.window),
    ask: (options) => dialogs.ask(options, mainWindow.window),
  };
  door.answer(attachmentMembers, {
    pickComposerAttachments: (workspacePath, options) => pickComposerAttachments(picker, workspacePath, options),
    resolveComposerAttachments: toPromptAttachments,
    materializeComposerAttachments: (files, source) => materializeComposerAttachments(files, source, temporary),
    readClipboardImageAttachment: () => readClipboardImageAttachment(clipboard, temporary),
    readClipboardFileAttachments: () => readClipboardFileAttachments(clipboard, hostPlatform()),
    readImageDataUrl,
    readImageThumbnail,
    // The requested depth is made whole and capped: 2.7 becomes 2, 0 and NaN become 1, and 9
    // becomes 6.
    getWorkspaceTree: ({ workspacePath, maxDepth }) =>
      readWorkspaceTree(workspacePath, 1, Math.min(Math.trunc(maxDepth) || 1, MAX_TREE_DEPTH)),
  });
}
