/*
 * Orders pictures and brings their outcome into the GameUi state. A new order is checked, shown as
 * pending tiles and then sent; an earlier one is fetched from the host and picked up again. Both
 * end in showOutcome, which alone sets and clears isGenerating and replaces the gallery with the
 * results. That flag keeps a second order out while one is running.
 */
import type { GameUiRequest } from "../../../../../shared/media/panel-images.ts";
import type { GalleryItem } from "../../../../../shared/session/message-block.ts";
import type { SessionResponse } from "../../../../../shared/session/session-response.ts";
import { errorReason } from "../../../../../shared/text/error-message.ts";
import { extractGalleryItems, whenOrderEnds } from "../../pictures/run-results.ts";
import type { GameUi } from "../game-ui.ts";
import { deriveGameUiGenerationResult } from "./generation-result.ts";

/** The host takes any request with a path for a change of that one picture, so a new one doesn't name the reference. */
export function readGameUiRequest({ form, source }: GameUi): GameUiRequest {
  // Outside edit mode the path is null even if a reference is chosen. In edit mode an empty source
  // becomes null too, which runGameUiGenerate refuses.
  const { mode, prompt, template, size, count } = form;
  return { prompt, template, size, count, sourceImagePath: (mode === "edit" && source) || null };
}

/** An edit that is ordered now would change the picture before it. */
export const awaitsReference = ({ form, arriving }: GameUi): boolean => form.mode === "edit" && arriving !== undefined;

export async function runGameUiGenerate(gameUi: GameUi): Promise<void> {
  // Nothing is awaited between this check and the setting of isGenerating in showOutcome, so a
  // double click can't order twice.
  if (gameUi.isGenerating || awaitsReference(gameUi)) return;
  const request = readGameUiRequest(gameUi);
  if (request.prompt.trim() === "") return gameUi.fail("promptMissing");
  if (gameUi.form.mode === "edit" && !request.sourceImagePath) return gameUi.fail("referenceMissing");
  // Time and size are fixed now, because the form can change while the pictures are being made.
  gameUi.orderedAt = Date.now();
  gameUi.orderedSize = gameUi.form.size;
  gameUi.gallery = pendingGalleryItems(request);
  gameUi.setPanelView("gallery");
  await showOutcome(gameUi, gameUi.page.api.runFigmaImageGen(request));
}

/** The pictures are paid for, so a reload or a restart must not take them away. */
export async function showLastOrder(gameUi: GameUi): Promise<void> {
  const { api } = gameUi.page;
  const order = await api.getPanelOrder("figma_image");
  const gallery = order ? extractGalleryItems(order) : [];
  // Checked after the wait: an order started in the meantime must keep its own gallery.
  if (!order || gallery.length === 0 || gameUi.isGenerating) return;
  const { size = gameUi.orderedSize, orderedAt = 0 } = order.session.panelOrder ?? {};
  Object.assign(gameUi, { gallery, orderedAt, orderedSize: size });
  await showOutcome(gameUi, whenOrderEnds(api, "figma_image", order));
}

async function showOutcome(gameUi: GameUi, outcome: Promise<SessionResponse>): Promise<void> {
  gameUi.isGenerating = true;
  gameUi.say("running");
  try {
    const result = deriveGameUiGenerationResult(await outcome);
    gameUi.gallery = result.items;
    // A result of kind failure still replaces the gallery; only the status is marked as failed.
    gameUi.tell(() => result.text, result.kind === "failure");
  } catch (error) {
    gameUi.fail("runFailed", { reason: errorReason(error) });
  } finally {
    // The messages above were rendered while the flag was still set, so another render is needed
    // to free the button.
    gameUi.isGenerating = false;
    gameUi.render();
  }
}

function pendingGalleryItems({ count, sourceImagePath }: GameUiRequest): GalleryItem[] {
  // An edit gives one tile whatever the count. Otherwise "4" gives pending-1 to pending-4, and a
  // count that is zero or no number gives one.
  const length = sourceImagePath ? 1 : Number(count) || 1;
  return Array.from({ length }, (_, index) => ({ id: `pending-${index + 1}`, path: "", status: "generating" }));
}
