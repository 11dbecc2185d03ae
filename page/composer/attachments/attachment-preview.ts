/*
 * Opens a modal dialog that shows an attachment's picture, or its badge and name when it is no
 * image, with kind and size below. It shares the image element's construction and the naming rules
 * with the chips. At most one such dialog is meant to be open, so an earlier one is closed before
 * the next is built.
 */
import { html, render } from "lit-html";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { createModal, showModalOnce } from "../../controls/floating/modal.ts";
import { defineTexts } from "../../texts/texts.ts";
import { attachmentImage, type HydrateImage } from "./attachment-chip.ts";
import { shownAttachmentName } from "./attachment-paths.ts";
import { attachmentMeta, attachmentVisual } from "./attachment-visual.ts";

const t = defineTexts({
  label: { "zh-CN": "附件预览: {name}", "en-US": "Attachment preview: {name}" },
  close: { "zh-CN": "关闭预览", "en-US": "Close preview" },
});

/** Shows an attachment in a modal dialog; the browser returns the focus when it closes. */
export function showAttachmentPreview(
  attachment: PromptAttachmentSnapshot,
  { hydrateImage }: { hydrateImage?: HydrateImage } = {},
): void {
  document.querySelector<HTMLDialogElement>(".attachment-preview-layer")?.close();
  const { kind } = attachment;
  // No neighbours are passed, so the name comes without the folder that a chip may add.
  const name = shownAttachmentName(attachment);
  const { type, label } = attachmentVisual(attachment);
  // The callback uses the constant that is just being declared, so it may run only after
  // createModal has returned.
  const layer = createModal("attachment-preview-layer", () => layer.close());
  layer.ariaLabel = t("label", { name });
  render(
    html`<div class="attachment-preview-dialog">
      <header>
        <span class="attachment-preview-tag">${kind === "image" ? "IMG" : label}</span>
        <h2 title=${name}>${name}</h2>
        <button type="button" class="icon-button small" aria-label=${t("close")} autofocus data-dismiss>
          ×
        </button>
      </header>
      ${
        kind === "image"
          ? attachmentImage(attachment, hydrateImage)
          : html`<span class="composer-attachment-preview type-${type}">${label}</span>
              <p>${name}</p>`
      }
      <p class="attachment-preview-meta">${attachmentMeta(attachment)}</p>
    </div>`,
    layer,
  );
  // A click on the content has an inner element as its target; only one on the dialog itself, such
  // as its backdrop, closes it.
  layer.addEventListener("click", ({ target }) => target === layer && layer.close());
  showModalOnce(layer);
}
