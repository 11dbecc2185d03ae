/*
 * Draws what a shot shows on the board: its number, length, model, picture, prompt, references and
 * the state of its generation. The state comes from the shot's latest attempt, while the picture
 * is worked out apart from it, so that the strip of shots can show the same one. Each control here
 * leads to the same place, the selection of the shot, and nothing in the project is changed.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import {
  type DramaGenerationStatus,
  isDramaGenerationUnderWay,
} from "../../../../../shared/drama/generation-records.ts";
import { latestAttempt, shotTier } from "../../../../../shared/drama/reading-rules.ts";
import { assetImage, assetThumb, shownClip } from "../../asset-image.ts";
import { dramaAction } from "../../look/action.ts";
import { shotNode } from "../../look/canvas.ts";
import { type ShotFrame, type ShotTone, shotState } from "../../look/shot-frame.ts";
import { dramaStatusLabel } from "../../status-labels.ts";
import type { BoardShot, BoardView } from "./board-view.ts";
import { t } from "./texts.ts";

/**
 * Keyed by the whole status type, so a status added there does not compile until it has a tone
 * here.
 */
const tones: Readonly<Record<DramaGenerationStatus, ShotTone>> = {
  queued: "progress",
  running: "progress",
  succeeded: "success",
  failed: "danger",
  cancelled: "neutral",
};

export function shotContent(view: BoardView, entry: BoardShot): TemplateResult {
  const { canvas, assets } = view;
  // An id in references without an asset in the view gives an empty array in the flatMap below,
  // and so is left out instead of failing.
  const { shot, number, references } = entry;
  const { images } = canvas.options;
  const { authoring } = canvas.rooms;
  // Undefined for a shot without attempts. It is then marked as "draft" with a neutral tone,
  // because tones has no entry for it.
  const status = latestAttempt(view.project, shot.id)?.status;
  const open = () => canvas.rooms.board.select(shot.id);
  return shotNode({
    number,
    length: html`<span data-shot-duration=${shot.id}>${shot.durationMs / 1000}s</span>`,
    model: html`<span data-shot-model=${shot.id}>${canvas.options.ownVideoModel?.() ?? shotTier(shot)}</span>`,
    frame: { ...shotPicture(view, entry), busy: isDramaGenerationUnderWay(status) },
    text: html`<span data-shot-copy=${shot.id}>${shot.prompt || t("emptyPrompt")}</span>`,
    references: html`${repeat(
      references.flatMap((id) => assets.get(id) ?? []),
      ({ id }) => id,
      (asset) =>
        html`<span class="drama-thumb" data-asset-image=${asset.id} data-asset-uri=${asset.uri} data-tooltip=${asset.name}
          >${assetThumb(images, asset, asset.name)}</span
        >`,
    )}${dramaAction({ label: t("editReferences"), icon: "link", iconOnly: true, run: open })}`,
    state: html`<span data-shot-state=${shot.id} data-status=${status ?? "draft"}
      >${shotState(dramaStatusLabel(status), status ? tones[status] : "neutral")}</span
    >`,
    actions: authoring.hasRevision(shot.id)
      ? dramaAction({ label: t("viewRevision"), icon: "wand", kind: "quiet", run: open })
      : nothing,
    error: authoring.errorLine("shot", shot.id),
  });
}

/** The picture by which a shot is known, on its node and in the strip: its clip, or else a reference. */
export function shotPicture(view: BoardView, { shot, picture }: BoardShot): ShotFrame {
  const { images } = view.canvas.options;
  const clip = shownClip(view.project, shot.id);
  // A clip wins over a reference even while a newer attempt is under way. Only the reference gets
  // a caption, which tells it from the shot's own result.
  if (clip) return { media: assetImage(images, clip) };
  return picture ? { media: assetImage(images, picture), caption: t("referencePicture") } : { empty: t("noPicture") };
}
