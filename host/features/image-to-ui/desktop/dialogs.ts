// The questions that the host asks by itself, over the main window.
import { setTimeout as wait } from "node:timers/promises";
import { textReader } from "../../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { ownImageModel } from "../../../velmora/routing/own-image-model.ts";

/**
 * Keeps the export dialog short: of 40 unresolved references the first 15 are shown, one to a
 * line.
 */
const mostListed = 15;

const picture = {
  title: { "zh-CN": "生成图片素材", "en-US": "Generate a picture" },
  message: {
    "zh-CN": "使用 {model} 生成 1 张图片？",
    "en-US": "Generate 1 picture with {model}?",
  },
  charge: {
    "zh-CN": "按 Velmora 账户计费，暂无法估价。",
    "en-US": "It is charged to your Velmora account. The price can't be estimated.",
  },
  providerBills: { "zh-CN": "由你的模型服务商计费。", "en-US": "Your model's provider bills it." },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  generate: { "zh-CN": "生成图片", "en-US": "Generate the picture" },
};

/** Asks before a single picture is paid for. */
export async function confirmImageAsset(
  host: CorvantaBackendHost,
  lifetime: AbortSignal,
  { prompt }: { prompt: string },
): Promise<boolean> {
  const t = textReader(picture, () => host.preferences.language);
  // One value settles both the name and the payer in the dialog: with an own model its provider
  // bills, without one the Velmora account does.
  const ownModel = ownImageModel(host);
  // Cancel is button 0 and also the default and the dismissal, so only a deliberate press of
  // button 1 agrees to the cost.
  const pressed = await desktopOf(host).ask({
    title: t("title"),
    message: t("message", { model: ownModel ?? "Velmora / GPT Image 2" }),
    detail: `1024 x 1024\n${prompt}\n${t(ownModel ? "providerBills" : "charge")}`,
    buttons: [t("cancel"), t("generate")],
    defaultButton: 0,
    cancelButton: 0,
  });
  // The application may have begun to quit while the dialog was open; then even a yes counts as a
  // no.
  return pressed === 1 && !lifetime.aborted;
}

const storing = {
  title: { "zh-CN": "生成结果还没有保存", "en-US": "The result isn't saved yet" },
  message: {
    "zh-CN": "生成已经完成，但结果无法写入磁盘。请腾出空间后重试，否则它会丢失。",
    "en-US": "The result is finished but can't be written to the disk. Make room and try again, or it is lost.",
  },
  discard: { "zh-CN": "放弃结果", "en-US": "Discard the result" },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
};

/**
 * Resolves to true when the storing should be tried again and to false when the user gives the
 * result up.
 */
export async function confirmStoring(host: CorvantaBackendHost): Promise<boolean> {
  const t = textReader(storing, () => host.preferences.language);
  const buttons = [t("discard"), t("retry")];
  // Unlike in the other questions, the default and the dismissal are button 1, because button 0
  // loses the finished result.
  const question = { title: t("title"), message: t("message"), buttons, defaultButton: 1, cancelButton: 1 };
  const isDiscarded = (await desktopOf(host).ask(question)) === 0;
  // A window that closes or reloads answers at once, and the user is asked again.
  if (!isDiscarded) await wait(1_000);
  return !isDiscarded;
}

const exporting = {
  title: { "zh-CN": "项目资源未能完整打包", "en-US": "Some files of the project are missing" },
  message: {
    "zh-CN": "部分图片、字体或联网功能无法离线使用。仍要导出？",
    "en-US": "Some pictures, fonts or online functions won't work offline. Export anyway?",
  },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  withReport: { "zh-CN": "导出并附报告", "en-US": "Export with a report" },
  zip: { "zh-CN": "导出 UI 项目 ZIP", "en-US": "Export the UI project as a ZIP" },
  html: { "zh-CN": "导出 HTML", "en-US": "Export HTML" },
};

export async function confirmIncompleteExport(
  host: CorvantaBackendHost,
  unresolved: readonly string[],
): Promise<boolean> {
  const t = textReader(exporting, () => host.preferences.language);
  // Cancel is the default here too, so an incomplete project is agreed to only by pressing button
  // 1.
  const pressed = await desktopOf(host).ask({
    title: t("title"),
    message: t("message"),
    detail: unresolved.slice(0, mostListed).join("\n"),
    buttons: [t("cancel"), t("withReport")],
    defaultButton: 0,
    cancelButton: 0,
  });
  return pressed === 1;
}

export function pickExport(host: CorvantaBackendHost, suggestedName: string): Promise<string | null> {
  const t = textReader(exporting, () => host.preferences.language);
  // The suffix of the suggested name picks the title and the filter: "page.zip" gets the ZIP ones,
  // "page.html" the HTML ones, as does a name without a suffix.
  const kind = suggestedName.endsWith(".zip")
    ? { title: t("zip"), filters: [{ name: "ZIP", extensions: ["zip"] }] }
    : { title: t("html"), filters: [{ name: "HTML", extensions: ["html"] }] };
  return desktopOf(host).chooseSavePath({ ...kind, startPath: suggestedName });
}
