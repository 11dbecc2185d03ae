import { SPRITE_ACTIONS } from "../../../../shared/media/panel-images.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { executionFailure, extractGalleryItems, failedExecution } from "../pictures/run-results.ts";
import type { Sprites } from "./sprites.ts";
import { t } from "./texts.ts";

export async function runGenerate(sprites: Sprites): Promise<void> {
  const { source, sourceName, action, customPrompt } = sprites;
  if (sprites.isGenerating || sprites.arriving) return;
  if (!source) return sprites.fail("needReference");
  if (!action) return sprites.fail("needAction");
  if (action === "custom" && customPrompt.trim() === "") return sprites.fail("needPrompt");

  sprites.isGenerating = true;
  sprites.gallery = [{ id: "pending", path: "", label: actionLabel(action), status: "generating" }];
  sprites.say("running", { count: 1 });
  const order = { sourceImagePath: source, sourceName, actions: [action], customPrompt, size: "1024x1024" };
  try {
    const response = await sprites.page.api.runSpriteAnimate(order);
    const items = extractGalleryItems(response);
    const failed = failedExecution(response);
    sprites.gallery = items;
    if (items.length > 0) showResults(sprites, items);
    else if (failed)
      showFailure(sprites, executionFailure(failed, t("unknownReason")), failed.executionId, failed.label);
    else sprites.say("withoutPictures");
  } catch (error) {
    showFailure(sprites, errorReason(error), "failed", actionLabel(action));
  } finally {
    sprites.isGenerating = false;
    sprites.render();
  }
}

function showResults(sprites: Sprites, items: readonly GalleryItem[]): void {
  const completed = items.filter(({ status, path }) => status === "completed" && path);
  if (completed.length > 0) sprites.say("completed", { count: completed.length });
  else sprites.fail("noneCompleted");
  const [first] = completed;
  if (first) void sprites.openPreview(first.path, first.label || displayNameForPath(first.path));
}

function showFailure(sprites: Sprites, reason: string, id: string, label: string): void {
  sprites.gallery = [{ id, path: "", label, status: "failed", error: reason }];
  sprites.fail("runFailed", { reason });
}

export function actionLabel(action: string): string {
  const { label = "", subLabel = "" } = SPRITE_ACTIONS.find(({ id }) => id === action) ?? {};
  return currentLanguage() === "zh-CN" ? label : subLabel;
}
