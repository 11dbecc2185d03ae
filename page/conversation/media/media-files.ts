// Saving a generated picture or video, and showing a file in its folder.
import type { SavedMedia } from "../../../shared/media/feed-media.ts";
import { showToast } from "../../shell/notices.ts";
import { defineTexts } from "../../texts/texts.ts";
import { menuText } from "../artifacts/menu-entries.ts";
import { inViewedWorkspace } from "../artifacts/open-artifact.ts";
import { motionReduced } from "../text/streaming/reduced-motion.ts";

/**
 * The quoted keys, and `disabled`, are spelled exactly like the reasons that the launch can answer
 * with, so a reason serves directly as the key of its text.
 */
const t = defineTexts({
  savedTo: { "zh-CN": "已保存到 {path}", "en-US": "Saved to {path}" },
  saveCancelled: { "zh-CN": "已取消保存", "en-US": "Not saved" },
  imageNotSaved: {
    "zh-CN": "图片保存失败，请重试",
    "en-US": "The picture couldn't be saved. Try again",
  },
  filmNotSaved: { "zh-CN": "视频保存失败，请重试", "en-US": "The video couldn't be saved. Try again" },
  notRevealed: { "zh-CN": "无法打开文件夹", "en-US": "Unable to open folder" },
  unreachable: { "zh-CN": "怪兽演绎暂不可用。", "en-US": "Monster Overlay is temporarily unavailable." },
  "overlay-active": { "zh-CN": "怪兽演绎已在进行中。", "en-US": "Monster Overlay is already active." },
  disabled: { "zh-CN": "怪兽演绎暂不可用。", "en-US": "Monster Overlay is unavailable." },
  "target-missing": { "zh-CN": "没有可摧毁的目标。", "en-US": "No target is available to destroy." },
  failed: { "zh-CN": "无法启动怪兽演绎。", "en-US": "Monster Overlay could not start." },
});

/**
 * A reason added here needs a text of the same name in `t`; one left out is told with the general
 * `failed` text.
 */
const namedReasons = ["overlay-active", "disabled", "target-missing"] as const;

/**
 * The folder comes first and counts on its own: if it can't be shown, nothing is launched, and
 * with reduced motion the function ends quietly after showing it.
 */
export async function revealArtifactFolderWithSpectacle(path: string): Promise<void> {
  const isShown = await corvantaApi.revealArtifactForSpectacle(inViewedWorkspace(path)).catch(() => false);
  if (!isShown) return showToast(t("notRevealed"), "danger");
  if (motionReduced()) return;
  // A rejected call becomes undefined and is told as unreachable, which keeps it apart from a
  // launch that answered with a refusal.
  const start = await corvantaApi.monsterLaunchSpectacle().catch(() => undefined);
  if (!start) return showToast(t("unreachable"));
  if (start.started || start.reason === "cancelled") return;
  showToast(t(namedReasons.find((reason) => reason === start.reason) ?? "failed"));
}

export function savePromptCorvantaLightboxImage(sourcePath: string, suggestedName: string): Promise<void> {
  return reportSave(corvantaApi.savePromptCorvantaImage({ sourcePath, suggestedName }), t("imageNotSaved"));
}

export function savePromptCorvantaGalleryVideo(sourcePath: string, suggestedName: string): Promise<void> {
  return reportSave(corvantaApi.savePromptCorvantaVideo({ sourcePath, suggestedName }), t("filmNotSaved"));
}

/** For a picture that no studio made. */
export async function downloadLocalImage(path: string): Promise<void> {
  const request = { path: inViewedWorkspace(path), action: "save-as" } as const;
  const result = await corvantaApi.performArtifactFileAction(request).catch(() => undefined);
  // A rejected call leaves no result and is told like a failed one. Success and cancelling both
  // stay silent here, unlike in `reportSave`.
  if (!result?.ok && !result?.cancelled) showToast(menuText("failed"), "danger");
}

/**
 * Takes a save that is already running and ends it in one of three toasts: a rejection shows
 * `failure`, a cancelled save or one without a path shows "Not saved", and a path such as
 * /saved.png is named in the positive one. The rejection is absorbed, so callers needn't catch it.
 */
async function reportSave(saving: Promise<SavedMedia>, failure: string): Promise<void> {
  const saved = await saving.catch(() => undefined);
  if (!saved) showToast(failure, "danger");
  else if (saved.cancelled || !saved.filePath) showToast(t("saveCancelled"));
  else showToast(t("savedTo", { path: saved.filePath }), "positive");
}
