/*
 * Tells the user in one dialog that the stored workbench couldn't be read, what it was rebuilt
 * from and where the damaged file lies. The host's `unreadableFile` decides whether anything
 * appears, and its `restoredFrom` picks the message. The file's folder is opened only if the user
 * asks for it.
 */
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * The keys `previous` and `logs` double as values of `restoredFrom`, so a new source of recovery
 * needs a text under its own name.
 */
const texts = {
  title: { "zh-CN": "工作台的数据文件已损坏", "en-US": "Your workbench's file was damaged" },
  previous: {
    "zh-CN":
      "Corvanta 已从上一次保存的副本和各任务自己的记录恢复了工作台。最后一刻改过的设置可能需要重新设置。损坏的文件保留在：",
    "en-US":
      "Corvanta has restored the workbench from the save before and from the threads' own logs. A setting that you changed last may need to be changed again. The damaged file is kept:",
  },
  logs: {
    "zh-CN":
      "Corvanta 已从各任务自己的记录恢复了任务。你改过的任务名称、设置和制作中的短剧不在其中，请检查设置。损坏的文件保留在：",
    "en-US":
      "Corvanta has restored your threads from their own logs. These don't hold the names that you gave them, your settings or your dramas, so check the settings. The damaged file is kept:",
  },
  empty: {
    "zh-CN": "没有可以恢复的内容，Corvanta 从空白工作台开始。损坏的文件保留在：",
    "en-US":
      "There was nothing to restore it from, so Corvanta has started with an empty one. The damaged file is kept:",
  },
  show: { "zh-CN": "在文件夹中显示", "en-US": "Show in folder" },
  goOn: { "zh-CN": "继续", "en-US": "Continue" },
};

/** Says that the workbench's file was damaged, what has come back all the same, and where that file went. */
export async function tellOfUnreadableWorkbench(
  desktop: Pick<DesktopRuntime, "dialogs" | "system" | "application">,
  { unreadableFile: file, restoredFrom, preferences }: CorvantaBackendHost,
): Promise<void> {
  // Without a damaged file the start goes on in silence.
  if (!file) return;
  // Only the document before has the user's own choice of language.
  const ofSystem: Language = desktop.application.locale.startsWith("en") ? "en-US" : "zh-CN";
  // The system's locale `en-GB` gives `en-US`, while `fr-FR` gives `zh-CN`.
  const t = textReader(texts, () => (restoredFrom === "previous" ? preferences.language : ofSystem));
  const pressed = await desktop.dialogs.ask({
    title: t("title"),
    message: t(restoredFrom ?? "empty"),
    detail: file,
    buttons: [t("show"), t("goOn")],
    defaultButton: 1,
    cancelButton: 1,
  });
  // The answer is an index into `buttons`: 0 shows the file, 1 goes on.
  if (pressed === 0) await desktop.system.revealPath(file);
}
