/*
 * Asks the user what an upload should do about a key that the bucket already holds, and turns the
 * button pressed into a boolean, or into an error that stops the run.
 */
import { RUN_STOPPED } from "../../../../shared/publishing/runs.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";

const texts = {
  title: { "zh-CN": "存储桶里已有同名文件", "en-US": "The bucket has a file of this name" },
  message: {
    "zh-CN": "“{key}”已经存在。替换后，原来的链接会显示新文件。本次上传的其他同名文件也会这样处理。",
    "en-US":
      "“{key}” is there already. If you replace it, its link shows the new file. The same is done with the other files of this upload.",
  },
  replace: { "zh-CN": "替换", "en-US": "Replace" },
  keepBoth: { "zh-CN": "两个都保留", "en-US": "Keep both" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
};

/** Returns false if both are kept. */
export async function askToReplace(host: CorvantaBackendHost, key: string, signal: AbortSignal): Promise<boolean> {
  const t = textReader(texts, () => host.preferences.language);
  const buttons = [t("replace"), t("keepBoth"), t("cancel")];
  // Both numbers are positions in `buttons`, as are the answers tested below, so the order must
  // change in all places together. Keeping both is the default, which overwrites nothing.
  const question = { title: t("title"), message: t("message", { key }), buttons, defaultButton: 1, cancelButton: 2 };
  const answer = await desktopOf(host).ask({ ...question, signal });
  if (answer === 2) throw new Error(RUN_STOPPED);
  return answer === 0;
}
