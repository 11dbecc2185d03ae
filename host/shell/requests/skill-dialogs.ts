/*
 * Puts the skill dialogs to the host's desktop in the language of the user's preferences. `select`
 * gives one path or null, and `confirm` gives true only for the second button.
 */
import { textReader } from "../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { desktopOf } from "../../host-desktop.ts";
import type { SkillDialogs } from "../../skills/management/management-controller.ts";

const texts = {
  directory: { "zh-CN": "选择技能文件夹", "en-US": "Select a skill folder" },
  zip: { "zh-CN": "选择技能ZIP", "en-US": "Select a skill ZIP" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  confirm: { "zh-CN": "确认", "en-US": "Confirm" },
};

export function createSkillDialogs(host: CorvantaBackendHost): SkillDialogs {
  const desktop = desktopOf(host);
  const t = textReader(texts, () => host.preferences.language);
  return {
    async select(kind) {
      if (kind === "directory") return desktop.chooseFolder({ title: t(kind) });
      // The dialog answers with a list; an empty one leaves `path` undefined, which becomes null
      // below.
      const [path] = await desktop.chooseFiles({ title: t(kind), filters: [{ name: "ZIP", extensions: ["zip"] }] });
      return path || null;
    },
    async confirm(title, [message = "", ...details]) {
      const buttons = [t("cancel"), t("confirm")];
      // Confirming is the default, but closing the dialog counts as button 0 and declines.
      const question = { title, message, detail: details.join("\n"), buttons, defaultButton: 1, cancelButton: 0 };
      return (await desktop.ask(question)) === 1;
    },
  };
}
