/*
 * Shows the user what became of damaged or missing data files. The workbench's own file comes
 * first, judged by the host's `unreadableFile` and `restoredFrom`; then come the other files
 * reported by storage, now and whenever `damagedFileFound` fires later. A serial queue keeps the
 * dialogs one after another.
 */
import type { DesktopRuntime } from "../../../desktop/desktop-runtime.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { type DamagedFile, damagedFileFound, takeDamagedFiles } from "../../core/storage/damaged-files.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * Some keys are looked up by a value: `restoredFrom` picks the outcome for the workbench and
 * `restored` the line for another file, so such a key can't be renamed here alone.
 */
const texts = {
  workbench: { "zh-CN": "工作台的数据文件已损坏", "en-US": "Your workbench's file was damaged" },
  missing: { "zh-CN": "工作台的数据文件丢失了", "en-US": "Your workbench's file was missing" },
  previous: {
    "zh-CN": "Corvanta 已从上一次保存的副本和各对话自己的记录恢复了工作台。最后一刻改过的设置可能需要重新设置。",
    "en-US":
      "Corvanta has restored the workbench from the save before and from the chats' own logs. A setting that you changed last may need to be changed again.",
  },
  logs: {
    "zh-CN":
      "Corvanta 已从各对话自己的记录恢复了它们。你改过的名称、设置、制作中的短剧以及图片和视频的提示词不在其中，请检查设置。生成的图片和视频仍在各项目的 generated_images 和 generated_videos 文件夹中。",
    "en-US":
      "Corvanta has restored your chats from their own logs. These don't hold the names that you gave them, your settings, your dramas or the prompts of your pictures and videos, so check the settings. The pictures and videos are still in the folders generated_images and generated_videos of your projects.",
  },
  empty: {
    "zh-CN":
      "没有可以恢复的内容，Corvanta 从空白工作台开始。已生成的图片和视频仍在各项目的 generated_images 和 generated_videos 文件夹中。",
    "en-US":
      "There was nothing to restore it from, so Corvanta has started with an empty one. Pictures and videos that you generated are still in the folders generated_images and generated_videos of your projects.",
  },
  keptOne: { "zh-CN": "损坏的文件保留在：", "en-US": "The damaged file is kept:" },
  others: { "zh-CN": "有数据文件已损坏", "en-US": "Damaged files were found" },
  othersMissing: { "zh-CN": "有数据文件丢失", "en-US": "Files were missing" },
  all: {
    "zh-CN": "{content}：已恢复，最后一次改动可能需要重做。",
    "en-US": "{content}: restored. The last change may need to be made again.",
  },
  part: {
    "zh-CN": "{content}：文件只有一部分完好，这部分已恢复。请检查是否有缺失。",
    "en-US": "{content}: only a part of the file was whole, and that is restored. Check what is missing.",
  },
  nothing: {
    "zh-CN": "{content}：无法恢复，从空白开始。如有备份，可以用它恢复。",
    "en-US": "{content}: couldn't be restored and starts empty. If you have a backup, you can restore it from there.",
  },
  untouched: {
    "zh-CN": "{content}：无法读取。其中可能有你自己的内容，所以保持原样；在你修复之前，不会再记入新的内容。",
    "en-US":
      "{content}: can't be read. It may hold work of your own, so it stays as it is, and nothing is added to it until you repair it.",
  },
  kept: { "zh-CN": "损坏的文件保留在：", "en-US": "The damaged files are kept:" },
  show: { "zh-CN": "在文件夹中显示", "en-US": "Show in folder" },
  goOn: { "zh-CN": "继续", "en-US": "Continue" },
};

type Desktop = Pick<DesktopRuntime, "dialogs" | "system" | "application">;

/** Says of each damaged file what it held, what has come back all the same, and where it lies now: from now on, too. */
export async function tellOfDamagedFiles(desktop: Desktop, host: CorvantaBackendHost): Promise<void> {
  const { unreadableFile, restoredFrom } = host;
  const inTurn = createSerialQueue();
  // Without the document before, the user's own choice of language is lost.
  const ofSystem: Language = desktop.application.locale.startsWith("en") ? "en-US" : "zh-CN";
  const isRestored = unreadableFile !== null || restoredFrom !== null;
  // The preferences count unless the workbench came back from something other than the save
  // before. In that case a system set to "en-GB" gives "en-US", and one set to "de" gives "zh-CN".
  const language = () => (isRestored && restoredFrom !== "previous" ? ofSystem : host.preferences.language);
  const t = textReader(texts, language);

  async function tell(title: string, message: string, files: string[]): Promise<void> {
    const [shown] = files;
    const buttons = shown ? [t("show"), t("goOn")] : [t("goOn")];
    // The last button, to go on, is also what closing the dialog means: index 1 beside the button
    // that shows the file, 0 when it stands alone.
    const last = buttons.length - 1;
    const detail = files.join("\n");
    const pressed = await desktop.dialogs.ask({
      ...{ title, message, detail, buttons },
      ...{ defaultButton: last, cancelButton: last },
    });
    // Without a file, button 0 is the one to go on, so `shown` has to be checked as well. Of
    // several files, only the first is revealed.
    if (shown && pressed === 0) await desktop.system.revealPath(shown);
  }
  const lineOf = ({ holds, restored }: DamagedFile) => t(restored, { content: holds[language()] });
  const tellOfOthers = () =>
    inTurn(async () => {
      // Taken only when the turn comes, so a run gets what has gathered by then, and one that
      // finds nothing shows no dialog.
      const files = takeDamagedFiles();
      if (files.length === 0) return;
      // Files without a `keptAt` drop out here but still get their line in the message.
      const kept = files.flatMap(({ keptAt }) => keptAt ?? []);
      const lines = files.map(lineOf);
      if (kept.length > 0) await tell(t("others"), [...lines, t("kept")].join("\n"), kept);
      else await tell(t("othersMissing"), lines.join("\n"), []);
    });

  // Registered before the first dialog, so a file found while that is open is queued behind it.
  // Nobody awaits these later notices, so a failure is logged here.
  damagedFileFound.on(() => {
    tellOfOthers().catch((error) => console.warn("The notice of damaged files failed.", error));
  });
  // With neither an unreadable file nor a restored workbench, this text goes unused and the
  // workbench isn't mentioned.
  const outcome = t(restoredFrom ?? "empty");
  if (unreadableFile) await inTurn(() => tell(t("workbench"), `${outcome}${t("keptOne")}`, [unreadableFile]));
  else if (restoredFrom) await inTurn(() => tell(t("missing"), outcome, []));
  await tellOfOthers();
}
