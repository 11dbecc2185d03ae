/*
 * Has the host copy a film's file and turns each outcome, a rejection included, into the studio's
 * status text.
 */
import { defineTexts } from "../../../../texts/texts.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoGalleryItem } from "../video-records.ts";

const t = defineTexts({
  saved: { "zh-CN": "已保存到 {path}", "en-US": "Saved to {path}" },
  cancelled: { "zh-CN": "已取消保存。", "en-US": "Saving was cancelled." },
  failed: { "zh-CN": "视频保存失败，请重试。", "en-US": "The video couldn't be saved. Try again." },
});

/** Copies a finished film to where the user wants it. */
export async function saveResult(
  studio: VideoStudio,
  { id, path, label }: PromptCorvantaVideoGalleryItem,
): Promise<void> {
  if (!path) return;
  // An empty label falls back to the ID, so "job7" is suggested as "job7.mp4". An answer without a
  // file path counts as cancelled.
  const statusText = await studio.options.api
    .savePromptCorvantaVideo({ sourcePath: path, suggestedName: label || `${id}.mp4` })
    .then(
      ({ filePath }) => (filePath ? t("saved", { path: filePath }) : t("cancelled")),
      () => t("failed"),
    );
  // The state is spread after the wait, so changes made during the save survive.
  studio.state = { ...studio.state, statusText };
  studio.render();
}
