// Finding the galleries of the viewed thread, and what their items allow.
import { isRecord } from "../../../shared/rules.ts";
import type { GalleryItem, MessageBlock } from "../../../shared/session/message-block.ts";
import { state } from "../../shell/state.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { type Attributes, button, element, icon } from "../element.ts";
import type { MediaType } from "./studios.ts";
import { t } from "./texts.ts";

export type GalleryBlock = Extract<MessageBlock, { galleryId: string }>;

export function findGalleryBlock(mediaType: MediaType, galleryId: string): GalleryBlock | undefined {
  return state.session?.messages
    .flatMap(({ blocks = [] }) => blocks)
    .find(
      (block): block is GalleryBlock =>
        block.kind === `${mediaType}_gallery` && "galleryId" in block && block.galleryId === galleryId,
    );
}

/** Nobody has checked the items, and one that is no record mustn't end the render. */
export const galleryItems = ({ items }: Pick<GalleryBlock, "items">): GalleryItem[] => items.filter(isRecord);

export const isFinished = ({ status, path }: GalleryItem): boolean => status === "completed" && Boolean(path);

export const completedGalleryItems = (block: Pick<GalleryBlock, "items">): GalleryItem[] =>
  galleryItems(block).filter(isFinished);

/** The button that takes a result back into its studio; absent for a result that no studio can take up. */
export function adjustButton(item: GalleryItem, attributes: Attributes): HTMLElement | undefined {
  const hasEnded = item.status === "completed" || item.status === "failed";
  return hasEnded && item.promptCorvanta && item.prompt?.trim()
    ? createMediaContinuationButton("adjust", attributes)
    : undefined;
}

export function createMediaContinuationButton(action: "adjust" | "create", attributes: Attributes): HTMLButtonElement {
  return button({ class: "image-gallery-adjust button small", ...attributes }, icon("ti ti-sparkles"), t(action));
}

export const shimmer = (label: string): HTMLElement =>
  element("span", { class: "shimmer", role: "img", "aria-label": label });

/** Why a result is missing. The translations are loaded only when one is needed, which keeps them out of the start. */
export function failureLine(error: string): HTMLElement {
  const line = element("p", "gallery-failure", error);
  if (currentLanguage() !== "zh-CN") {
    void import("../../texts/media-failures.ts").then(({ failureInLanguage }) => {
      line.textContent = failureInLanguage(error);
    });
  }
  return line;
}

/** The queue goes on with such a video when its account is connected again. */
export const waitsForItsAccount = ({ promptCorvanta }: GalleryItem): boolean =>
  promptCorvanta?.errorCode === "velmora_owner_unavailable";
