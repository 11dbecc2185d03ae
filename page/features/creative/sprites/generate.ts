/*
 * Orders a sprite sheet and shows what comes of it in the gallery, the status and the preview. A
 * new order and one that is taken up again when the panel is mounted meet in `showOutcome`, which
 * keeps `isGenerating` set until there is a result or a failure. While that flag is set, or a
 * reference is still arriving, no further order starts.
 */
import { SPRITE_ACTIONS } from "../../../../shared/media/panel-images.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { executionFailure, extractGalleryItems, failedExecution, whenOrderEnds } from "../pictures/run-results.ts";
import type { Sprites } from "./sprites.ts";
import { t } from "./texts.ts";

/**
 * The silent return comes before the complaints, so a second click during a run doesn't replace
 * the running status with an error.
 */
export async function runGenerate(sprites: Sprites): Promise<void> {
  const { source, sourceName, action, customPrompt } = sprites;
  if (sprites.isGenerating || sprites.arriving) return;
  if (!source) return sprites.fail("needReference");
  if (!action) return sprites.fail("needAction");
  // The custom action is described by the prompt alone, so one of nothing but spaces is refused
  // too.
  if (action === "custom" && customPrompt.trim() === "") return sprites.fail("needPrompt");

  // Takes the place of the last result until `showOutcome` has a response. Without a path and with
  // this status the gallery draws a progress bar.
  sprites.gallery = [{ id: "pending", path: "", label: actionLabel(action), status: "generating" }];
  const order = { sourceImagePath: source, sourceName, actions: [action], customPrompt, size: "1024x1024" };
  await showOutcome(sprites, sprites.page.api.runSpriteAnimate(order), actionLabel(action));
}

/** The sheet is paid for, so a reload or a restart must not take it away. */
export async function showLastOrder(sprites: Sprites): Promise<void> {
  const { api } = sprites.page;
  const order = await api.getPanelOrder("sprite_animate");
  const gallery = order ? extractGalleryItems(order) : [];
  // `isGenerating` is read after the wait, because the user may have started an order meanwhile,
  // and its card must not be overwritten.
  if (!order || gallery.length === 0 || sprites.isGenerating) return;
  sprites.gallery = gallery;
  // An order that has already ended passes straight through `whenOrderEnds`, so finished and
  // running orders take the same way.
  await showOutcome(sprites, whenOrderEnds(api, "sprite_animate", order), gallery[0]?.label ?? "");
}

/**
 * Items in the response go before a failed execution, which is looked at only when there are none.
 * A rejected promise ends as a failed card too, so the promise passed in needs no other handler.
 */
async function showOutcome(sprites: Sprites, outcome: Promise<SessionResponse>, label: string): Promise<void> {
  sprites.isGenerating = true;
  sprites.say("running", { count: 1 });
  try {
    const response = await outcome;
    const items = extractGalleryItems(response);
    const failed = failedExecution(response);
    sprites.gallery = items;
    if (items.length > 0) showResults(sprites, items);
    else if (failed)
      showFailure(sprites, executionFailure(failed, t("unknownReason")), failed.executionId, failed.label);
    else sprites.say("withoutPictures");
  } catch (error) {
    showFailure(sprites, errorReason(error), "failed", label);
  } finally {
    // Lowered before the drawing, or the button would still be shown as busy.
    sprites.isGenerating = false;
    sprites.render();
  }
}

function showResults(sprites: Sprites, items: readonly GalleryItem[]): void {
  // With three items of which one failed, the status counts 2 and the first completed one opens in
  // the preview.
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

/**
 * Outside Chinese the sub-label is the name. An unknown id gives an empty string.
 */
export function actionLabel(action: string): string {
  const { label = "", subLabel = "" } = SPRITE_ACTIONS.find(({ id }) => id === action) ?? {};
  return currentLanguage() === "zh-CN" ? label : subLabel;
}
