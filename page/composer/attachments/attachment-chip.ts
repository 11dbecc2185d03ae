/*
 * Draws one attachment as a chip, either as a lit-html template or as a finished element for code
 * that works without templates. The options decide its form: a remove handler or a status gives it
 * the composer's style, otherwise it looks like part of a message. The picture element is built
 * apart from the chip, so the preview dialog can use the same one.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { icon } from "../../controls/icon.ts";
import { isRemoteImagePreviewSource } from "../../conversation/media/local-image.ts";
import { defineTexts } from "../../texts/texts.ts";
import { shownAttachmentName } from "./attachment-paths.ts";
import { attachmentMeta, attachmentVisual } from "./attachment-visual.ts";

const t = defineTexts({
  preview: { "zh-CN": "预览附件: {name}", "en-US": "Preview: {name}" },
  remove: { "zh-CN": "移除附件: {name}", "en-US": "Remove attachment: {name}" },
  receiving: { "zh-CN": "添加中…", "en-US": "Adding…" },
  error: { "zh-CN": "添加失败", "en-US": "Failed to add" },
});

/** Gives an image element the picture that lies at a local path. */
export type HydrateImage = (image: HTMLImageElement, path: string) => unknown;

export interface AttachmentChipOptions {
  /** The attachments among which it stands. */
  beside?: readonly PromptAttachmentSnapshot[];
  /** Of an attachment that isn't there yet. */
  status?: "receiving" | "error";
  /**
   * Can't be reached by a click while a status is set, because the button is disabled then.
   */
  onPreview?(attachment: PromptAttachmentSnapshot): void;
  onRemove?(id: string): void;
  hydrateImage?: HydrateImage;
}

/** A chip for callers that build their elements themselves. */
export function createAttachmentChip(
  attachment: PromptAttachmentSnapshot,
  options: AttachmentChipOptions,
): HTMLElement {
  // Lit puts marker comments around what it renders, hence firstElementChild and not firstChild.
  // The template has a single root element, so nothing is lost by returning just that one.
  const holder = document.createDocumentFragment();
  render(attachmentChip(attachment, options), holder);
  return holder.firstElementChild as HTMLElement;
}

export function attachmentChip(attachment: PromptAttachmentSnapshot, options: AttachmentChipOptions): TemplateResult {
  const { beside, status, onPreview, onRemove, hydrateImage } = options;
  const { id, path, kind } = attachment;
  const name = shownAttachmentName(attachment, beside);
  const { type, label } = attachmentVisual(attachment);
  const place = onRemove || status ? "composer" : "message";
  // A status outranks the kind: an image that failed to arrive shows "!" and not a picture. Null
  // leaves the badge's label.
  const look = status ?? (kind === "image" ? "image" : null);
  // All three marks are set up for every chip, but guard runs its callback only when it is
  // rendered, so other kinds create no image element. While the path stays the same, later renders
  // keep the element and don't load the picture again.
  const mark = {
    receiving: nothing,
    error: "!",
    image: guard([path], () => attachmentImage(attachment, hydrateImage)),
  };
  return html`<div class="attachment-chip ${place}-attachment-chip type-${type} ${look ? `is-${look}` : ""}">
    <button
      type="button"
      class="attachment-open"
      data-tooltip=${name}
      aria-label=${t("preview", { name })}
      ?disabled=${status !== undefined}
      @click=${() => onPreview?.(attachment)}
    >
      <span class="composer-attachment-preview type-${type}">${look ? mark[look] : label}</span>
      <span class="attachment-name">${name}</span>
      <span class="attachment-meta">${status ? t(status) : attachmentMeta(attachment)}</span>
    </button>
    ${
      onRemove &&
      html`<button
        type="button"
        class="composer-attachment-remove"
        data-attachment-remove=${id}
        data-tooltip=${t("remove", { name })}
        aria-label=${t("remove", { name })}
        @click=${() => onRemove(id)}
      >
        ${icon("x")}
      </button>`
    }
  </div>`;
}

export function attachmentImage({ name, path }: PromptAttachmentSnapshot, hydrate?: HydrateImage): HTMLImageElement {
  const image = document.createElement("img");
  image.className = "composer-attachment-preview-image";
  image.alt = name;
  image.draggable = false;
  // Without a hydrator a local picture gets no source, and its alt text has to stand in.
  if (isRemoteImagePreviewSource(path)) image.src = path;
  else hydrate?.(image, path);
  return image;
}
