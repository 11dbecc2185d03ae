/*
 * Draws the strip that names the library case behind the creator's current inspiration, with its
 * picture, its recommended models and buttons to its source and back to the case. It reads the
 * creator's copy of the inspiration and keeps no state of its own.
 */
import { html, nothing } from "lit-html";
import { inspirationStrip } from "../look/pictures.ts";
import { iconAction } from "../look/task-card.ts";
import { localPicture } from "../results/local-picture.ts";
import { type ImageStudio, updateLibrary } from "../studio/image-studio.ts";
import { showLibrary } from "../studio/studio-views.ts";
import { t } from "./texts.ts";

/** The case of the library that the selected task came from. */
export function promptCorvantaInspirationStrip(studio: ImageStudio): unknown {
  const { inspiration } = studio.panelState.creator;
  if (!inspiration) return nothing;
  const { slug, title, previewUrl, sourceUrl, recommendedModels } = inspiration;
  const backToCase = () => {
    // The slug is stored before the library is shown, so that the view opens with this case
    // already marked as expanded.
    updateLibrary(studio, { expandedSlug: slug });
    showLibrary(studio);
  };
  // An empty preview address leaves the picture out, and an empty source address leaves out only
  // the source button.
  return html`<div class="studio-section">
    ${inspirationStrip({
      title,
      detail: recommendedModels.join(", "),
      media: previewUrl ? localPicture(studio.page.pictureAddress, previewUrl, "") : undefined,
      actions: [
        sourceUrl
          ? iconAction({
              label: t("source"),
              icon: "external-link",
              run: () => studio.page.api.openExternalUrl(sourceUrl),
            })
          : nothing,
        iconAction({ label: t("backToCase"), icon: "arrow-back-up", run: backToCase }),
      ],
    })}
  </div>`;
}
