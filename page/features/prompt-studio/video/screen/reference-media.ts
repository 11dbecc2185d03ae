/*
 * Draws the thumbnail of one reference as the icon of its kind, followed by an image or video
 * element unless the kind is audio. That element goes to localMedia with a load callback, which
 * passes it on to the studio's optional hydrateReferencePreview.
 */
import { html, type TemplateResult } from "lit-html";
import type { ReferenceKind } from "../../../../../shared/media/reference-limits.ts";
import { icon } from "../../../../controls/icon.ts";
import { t } from "../references/texts.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import { localMedia } from "./local-media.ts";

const ICONS: Record<ReferenceKind, TemplateResult> = {
  image: icon("photo"),
  video: icon("movie"),
  audio: icon("wave-sine"),
};

/** The thumbnail of a reference, over an icon that is seen until it has loaded and if it can't. */
export function referenceMedia(studio: VideoStudio, { kind, path }: PromptCorvantaVideoReference): TemplateResult {
  const load = (media: HTMLImageElement | HTMLVideoElement) => {
    const place = media.parentElement;
    // An earlier failure may have hidden the element and put a tooltip on its parent, so both are
    // undone before the next attempt.
    media.hidden = false;
    place?.removeAttribute("data-tooltip");
    studio.options.hydrateReferencePreview?.(media, path, () => {
      media.hidden = true;
      place?.setAttribute("data-tooltip", t("noThumbnail"));
    });
  };
  if (kind === "image") return html`${ICONS[kind]}<img alt="" ${localMedia(path, load)} />`;
  if (kind === "audio") return ICONS[kind];
  return html`${ICONS[kind]}<video muted playsinline preload="metadata" ${localMedia(path, load)}></video>`;
}
