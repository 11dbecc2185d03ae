// What requests of the page need of the desktop itself: its dialogs and its file manager.
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { knowledgeSourceMembers } from "../../../bridge/channels/knowledge.ts";
import type { MemberHandlers } from "../../../bridge/members.ts";
import type { Dialogs, OpenDialogOptions, SystemPrograms } from "../../../desktop/desktop-runtime.ts";
import type { SkillSourceKind } from "../../../shared/skills/skill-install.ts";
import { words } from "../../../shared/text/words.ts";
import type { SkillDialogs } from "../../skills/management/management-controller.ts";
import type { MainWindow } from "../window/main-window.ts";

/**
 * The window is read when a dialog opens, not when the handlers are made, so a dialog gets the
 * window of that moment.
 */
type DialogParent = Pick<MainWindow, "window">;

const knowledgeFiles: OpenDialogOptions = {
  title: "选择要导入我的知识库的资料",
  buttonLabel: "导入资料",
  select: "files",
  several: true,
  filters: [
    {
      name: "常见资料文件",
      extensions: words(`
        md txt csv tsv json html htm zip
        doc docx pdf ppt pptx xlsx xls
        png jpg jpeg webp
      `),
    },
    { name: "所有文件", extensions: ["*"] },
  ],
};

const knowledgeFolder: OpenDialogOptions = {
  title: "选择要导入我的知识库的资料夹",
  buttonLabel: "导入资料夹",
  select: "folder",
};

const skillSources: Record<SkillSourceKind, OpenDialogOptions> = {
  directory: { title: "选择技能文件夹", select: "folder" },
  zip: { title: "选择技能ZIP", select: "files", filters: [{ name: "ZIP", extensions: ["zip"] }] },
};

/**
 * The type leaves out `openLlmWikiSourcesFolder`, so whoever answers the knowledge members has to
 * add that handler.
 */
export function createKnowledgeSourcePickers(
  dialogs: Dialogs,
  parent: DialogParent,
): Omit<MemberHandlers<typeof knowledgeSourceMembers>, "openLlmWikiSourcesFolder"> {
  return {
    pickLlmWikiSourceFiles: () => dialogs.open(knowledgeFiles, parent.window),
    pickLlmWikiSourceFolder: () => pickOne(dialogs, knowledgeFolder, parent),
  };
}

export function createSkillDialogs(dialogs: Dialogs, parent: DialogParent): SkillDialogs {
  return {
    select: (kind) => pickOne(dialogs, skillSources[kind], parent),
    // The first line becomes the message and the rest the detail: ["a", "b", "c"] gives "a" and
    // "b\nc", and an empty list gives two empty texts.
    async confirm(title, [message = "", ...details]) {
      const detail = details.join("\n");
      // Button 0 is both the default and the answer of a closed dialog, so only pressing button 1
      // confirms.
      const question = { title, message, detail, buttons: ["取消", "确认"], defaultButton: 0, cancelButton: 0 };
      return (await dialogs.ask(question, parent.window)) === 1;
    },
  };
}

/**
 * Reduces the list of paths to its first; an empty list leaves `path` undefined, which becomes
 * null just as an empty path does.
 */
async function pickOne(dialogs: Dialogs, options: OpenDialogOptions, parent: DialogParent): Promise<string | null> {
  const [path] = await dialogs.open(options, parent.window);
  return path || null;
}

/** Shows the folder in which the knowledge base collects its sources; false when the desktop could not open it. */
export async function openKnowledgeSourcesFolder(
  system: Pick<SystemPrograms, "openPath">,
  { sourcesPath, vaultPath }: { sourcesPath?: string | null; vaultPath: string },
): Promise<boolean> {
  // An empty `sourcesPath` counts as not set, as null and undefined do, and falls back to
  // `.sources` in the vault.
  const folder = sourcesPath || join(vaultPath, ".sources");
  // `recursive` makes missing parents too and accepts a folder that is already there; if the
  // folder can't be made, the promise rejects instead of giving false.
  await mkdir(folder, { recursive: true });
  return (await system.openPath(folder)) === "";
}
