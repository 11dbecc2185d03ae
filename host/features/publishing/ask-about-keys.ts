/*
 * Asks in a desktop dialog whether files that may hold a key are to be published, and returns true
 * only for the first button.
 */
import { textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { desktopOf } from "../../host-desktop.ts";

const MOST_NAMED_FILES = 5;

const texts = {
  title: { "zh-CN": "可能要公开密钥", "en-US": "This may publish a key" },
  message: {
    "zh-CN": "这些文件里可能有密钥或密码：{names}。发布后，任何人都能读到。",
    "en-US": "There may be a key or a password in {names}. Once it is published, everybody can read it.",
  },
  publish: { "zh-CN": "仍然发布", "en-US": "Publish anyway" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
};

/** Returns whether the user publishes these files all the same. */
export async function askAboutKeys(
  host: CorvantaBackendHost,
  files: readonly string[],
  signal?: AbortSignal,
): Promise<boolean> {
  const t = textReader(texts, () => host.preferences.language);
  // Seven files become the first five names and ", …"; five or fewer are all named.
  const names = files.slice(0, MOST_NAMED_FILES).join(", ") + (files.length > MOST_NAMED_FILES ? ", …" : "");
  const message = t("message", { names });
  const buttons = [t("publish"), t("cancel")];
  // Both indexes point at the cancel button in "buttons", so publishing takes a deliberate choice
  // of index 0.
  const question = { title: t("title"), message, buttons, defaultButton: 1, cancelButton: 1 };
  return (await desktopOf(host).ask({ ...question, ...(signal && { signal }) })) === 0;
}
