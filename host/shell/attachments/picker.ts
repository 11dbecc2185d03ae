/*
 * Asks the user for files, folders or images through the desktop's dialogs and turns the chosen
 * paths into prompt attachments. The requested mode decides the route: "file", "directory" and
 * "image" open one dialog, while other modes first ask what to attach and may then open two
 * dialogs in turn. Language and start folder are settled once per call, and a Set drops repeated
 * paths before the attachments are made.
 */
import type { AttachmentPickOptions } from "../../../bridge/channels/attachments.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { OpenDialogOptions, QuestionDialogOptions } from "../../../shared/system/dialogs.ts";
import { toPromptAttachments } from "./attachment-record.ts";

/**
 * What the picker needs of the desktop. `open` gives the chosen paths, and `ask` gives the
 * position of the pressed button, counted from 0.
 */
export interface PickerDesktop {
  locale: string;
  documentsFolder: string;
  open(options: OpenDialogOptions): Promise<string[]>;
  ask(options: QuestionDialogOptions): Promise<number>;
}

const chinese = {
  files: { title: "选择文件" },
  folders: { title: "选择目录" },
  image: { title: "选择 Logo 图片", buttonLabel: "使用此图片" },
  imageFilter: "图片",
  whatToAttach: {
    title: "上传附件",
    message: "选择上传类型",
    detail: "可选文件、目录，或两者都选。",
    buttons: ["文件", "目录", "文件 + 目录", "取消"],
  },
  attachFiles: { title: "选择要上传的文件", buttonLabel: "上传所选文件" },
  alsoFolders: {
    title: "继续选择目录",
    message: "是否继续添加目录附件？",
    detail: "可跳过目录，仅上传已选文件。",
    buttons: ["继续", "跳过"],
  },
  attachFolders: { title: "选择要上传的目录", buttonLabel: "上传所选目录" },
};

/**
 * The type makes the compiler demand the same keys as in the Chinese texts, but not the same
 * number or order of buttons. Those must agree by hand, because answers are read by position.
 */
const english: typeof chinese = {
  files: { title: "Select files" },
  folders: { title: "Select folders" },
  image: { title: "Select a Logo image", buttonLabel: "Use this image" },
  imageFilter: "Images",
  whatToAttach: {
    title: "Attach items",
    message: "Choose what to attach",
    detail: "Choose files, folders, or both.",
    buttons: ["Files", "Folders", "Files + Folders", "Cancel"],
  },
  attachFiles: { title: "Select files to attach", buttonLabel: "Attach selected files" },
  alsoFolders: {
    title: "Add folders",
    message: "Do you also want to attach folders?",
    detail: "You can skip this step and keep file attachments only.",
    buttons: ["Continue", "Skip"],
  },
  attachFolders: { title: "Select folders to attach", buttonLabel: "Attach selected folders" },
};

/** In the order of the question's buttons. */
const wishes = ["files", "folders", "both", "cancel"] as const;

/** Returns an empty list when the user cancels. */
export async function pickComposerAttachments(
  desktop: PickerDesktop,
  workspacePath: string | null,
  { mode, multiple }: AttachmentPickOptions,
): Promise<PromptAttachmentSnapshot[]> {
  const texts = /^zh/i.test(desktop.locale) ? chinese : english;
  // A workspace path of nothing but spaces counts as none.
  const startFolder = workspacePath?.trim() ? workspacePath : desktop.documentsFolder;
  // The caller's options are spread last, so the image dialog can override `several`.
  const open = (options: OpenDialogOptions) => desktop.open({ startFolder, several: true, ...options });

  async function pickPaths(): Promise<string[]> {
    if (mode === "file") return open({ ...texts.files, select: "files" });
    if (mode === "directory") return open({ ...texts.folders, select: "folder" });
    if (mode === "image") {
      const filters = [{ name: texts.imageFilter, extensions: ["png", "jpg", "jpeg", "webp", "gif", "svg"] }];
      // An omitted `multiple` allows several images; only an explicit false limits the choice to
      // one.
      return open({ ...texts.image, select: "files", several: multiple !== false, filters });
    }

    const pickFiles = () => open({ ...texts.attachFiles, select: "files" });
    const pickFolders = () => open({ ...texts.attachFolders, select: "folder" });
    const wish = wishes[await desktop.ask({ ...texts.whatToAttach, defaultButton: 0, cancelButton: 3 })];
    if (wish === "files") return pickFiles();
    if (wish === "folders") return pickFolders();
    // Covers "cancel" as well as a position outside the list, for which `wish` is undefined.
    if (wish !== "both") return [];
    const files = await pickFiles();
    // Both the default and the cancel button are 1, "Skip", so dismissing this question keeps the
    // files already chosen. Only button 0 opens the folder dialog.
    const goesOn = (await desktop.ask({ ...texts.alsoFolders, defaultButton: 1, cancelButton: 1 })) === 0;
    return goesOn ? [...files, ...(await pickFolders())] : files;
  }

  return toPromptAttachments(new Set(await pickPaths()), "picker");
}
