/*
 * Draws the part of the inspector where the user picks what a shot is generated from: either loose
 * pictures and videos, or a first and a last frame. The mode and the bindings are read from the
 * draft at each drawing, and the controls pass a change on to `changeShot`, `toggleReference` or
 * the upload instead of writing to the shot here. What those have to say comes back through
 * `panel.notice`, which the status line at the bottom shows.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import type {
  DramaReferenceMode,
  DramaShot,
  DramaShotReferenceBinding,
} from "../../../../../shared/drama/project-records.ts";
import { shotTier } from "../../../../../shared/drama/reading-rules.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { assetImage } from "../../asset-image.ts";
import { assetLabel } from "../../asset-label.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaField } from "../../look/canvas.ts";
import { marked } from "../../look/marks.ts";
import { bindingsOf, changeShot, type ReferencePanel, toggleReference } from "./change-references.ts";
import { frameSlots } from "./frame-slots.ts";
import { t } from "./texts.ts";
import { uploadButton } from "./upload.ts";
import { previewReference } from "./video-preview.ts";

/** What feeds the generation of a shot, and in which role. */
export function referencesView(panel: ReferencePanel, shot: DramaShot): TemplateResult {
  const { canvas } = panel;
  const { onOpenImageCanvas } = canvas.options;
  // A shot without a stored mode counts as one with loose references.
  const mode = shot.referenceMode ?? "reference";
  const bindings = bindingsOf(canvas, shot);
  // Only a hint for the status line: it appears in frames mode while no binding has the role
  // `first_frame`, and a notice takes precedence over it.
  const needsFrame = mode === "frames" && !bindings.some(({ role }) => role === "first_frame");
  const model = canvas.options.ownVideoModel?.();
  const limitsOfTier = shotTier(shot) === "SD2.5" ? "limitsSeedance" : "limitsH3";
  // The first match wins: the user's own model hides the other limits, then frames mode, then the
  // tier. An SD2.5 shot in frames mode thus shows `limitsFrames`, not the limits of Seedance.
  const limits = model ? "limitsOwn" : mode === "frames" ? "limitsFrames" : limitsOfTier;
  // The status line warns for every notice but the one that an import is running, which it
  // recognizes by comparing the text with `t("importing")`.
  return html`<section class="drama-part" data-professional-references>
    <div data-shot-reference-mode>
      ${dramaField(
        t("input"),
        selectControl({
          label: t("inputMode"),
          value: mode,
          options: [
            { value: "reference", label: t("referenceMode") },
            { value: "frames", label: t("framesMode") },
          ],
          choose: (value) => changeShot(panel, shot, { referenceMode: value as DramaReferenceMode }),
        }),
      )}
    </div>
    <p class="muted" data-reference-capability>${t(limits, { model: model ?? "" })}</p>
    ${
      onOpenImageCanvas
        ? html`<div>
            ${dramaAction({
              label: t("createReference"),
              icon: "photo-plus",
              marks: { "data-shot-create-reference": "" },
              run: () => canvas.handOff((saved, episodeId) => saved && onOpenImageCanvas(saved, episodeId, shot.id)),
            })}
          </div>`
        : nothing
    }
    ${
      mode === "frames"
        ? frameSlots(panel, shot, bindings)
        : html`${referenceGroup(panel, shot, bindings, "reference_image")}
          ${referenceGroup(panel, shot, bindings, "reference_video")}`
    }
    <p class="drama-note" data-tone=${panel.notice && panel.notice !== t("importing") ? "warning" : "neutral"} data-reference-status role="status">
      ${panel.notice || (needsFrame ? t("needsFirstFrame") : "")}
    </p>
  </section>`;
}

function referenceGroup(
  panel: ReferencePanel,
  shot: DramaShot,
  bindings: readonly DramaShotReferenceBinding[],
  role: "reference_image" | "reference_video",
): TemplateResult {
  const { canvas } = panel;
  const isVideo = role === "reference_video";
  const type = isVideo ? "video/" : "image/";
  // Sorts by the start of the MIME type, so `video/mp4` is listed under the videos only, and an
  // asset that is neither picture nor video under no group. Without a draft the list is empty and
  // the hint shows instead.
  const assets = canvas.draft?.assetRevisions.filter(({ mimeType }) => mimeType.startsWith(type)) ?? [];

  function choice(asset: DramaAssetRevision): TemplateResult {
    // The role must match too: a picture bound as `first_frame` isn't ticked here as a
    // `reference_image`.
    const isChosen = bindings.some((binding) => binding.assetRevisionId === asset.id && binding.role === role);
    // `live` compares with the box in the page, not with the value drawn last. After a refused
    // tick `isChosen` is false as before, so without it lit would see no change and leave the box
    // ticked.
    return html`<div class="drama-reference-item">
      <label class="drama-reference-choice">
        <span class="drama-frame">${assetImage(canvas.options.images, asset)}</span>
        <input
          type="checkbox"
          data-inspector-asset=${asset.id}
          aria-label=${t("refer", { asset: assetLabel(asset) })}
          .checked=${live(isChosen)}
          @change=${() => toggleReference(panel, shot.id, asset.id)}
        />
        <span data-tooltip=${assetLabel(asset)}>${assetLabel(asset)}</span>
      </label>
      ${
        isVideo && canvas.options.resolveVideoUrl
          ? dramaAction({
              label: t("preview"),
              icon: "player-play",
              kind: "quiet",
              marks: { "data-preview-reference": asset.id },
              run: () => previewReference(canvas, asset),
            })
          : nothing
      }
    </div>`;
  }

  // Keyed by id, so a row keeps its own elements when an import adds assets or changes their
  // order.
  return html`<header>
      <h3>${t(isVideo ? "videos" : "pictures")}</h3>
      ${uploadButton(panel, shot, role)}
    </header>
    ${
      assets.length === 0
        ? html`<p class="muted">${t(isVideo ? "noVideos" : "noPictures")}</p>`
        : html`<div class="drama-reference-choices" ${marked({ "data-reference-videos": isVideo || undefined })}>
            ${repeat(assets, ({ id }) => id, choice)}
          </div>`
    }`;
}
