/*
 * Draws the inspector's view of one asset: its picture, its description and a note that belongs to
 * the open episode rather than to the asset. Typing writes the note into the draft and reports the
 * change to the canvas, which saves it later; the button saves at once.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DramaAssetBible } from "../../../../../shared/drama/asset-records.ts";
import { assetImage } from "../../asset-image.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaField } from "../../look/canvas.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { t } from "./texts.ts";

export function assetView(canvas: ProfessionalCanvas, assetId: string): TemplateResult {
  const asset = canvas.draft?.assetRevisions.find(({ id }) => id === assetId);
  if (!asset) return html``;
  const { onOpenAssets, images } = canvas.options;
  const notes = canvas.episode()?.assetNotes ?? {};
  // live compares with what the field really holds, not with the last drawn value, so a redraw
  // corrects a field that has drifted. The handler looks the episode up again, because an answer
  // of the host may have replaced the draft since the drawing.
  const note = html`<textarea
    class="input"
    rows="3"
    data-professional-asset-note
    placeholder=${t("episodeNoteHint")}
    ?disabled=${!canvas.episode()}
    .value=${live(Object.hasOwn(notes, assetId) ? notes[assetId]! : "")}
    @input=${(event: Event) => {
      const episode = canvas.episode();
      if (!episode) return;
      episode.assetNotes = { ...episode.assetNotes, [assetId]: (event.target as HTMLTextAreaElement).value };
      canvas.changed();
    }}
  ></textarea>`;
  return html`<div class="drama-frame">${assetImage(images, asset, asset.name)}</div>
    ${asset.bible ? html`<p class="muted">${described(asset.bible)}</p>` : nothing}
    ${dramaField(t("episodeNote"), note)}
    <div class="drama-buttons">
      ${dramaAction({
        label: t("saveNote"),
        icon: "device-floppy",
        marks: { "data-professional-save-asset-note": "" },
        run: () => canvas.action(() => canvas.save()),
      })}
      ${
        onOpenAssets
          ? dramaAction({ label: t("sharedAsset"), icon: "photo", run: () => canvas.handOff(onOpenAssets) })
          : nothing
      }
    </div>`;
}

/**
 * Empty parts and a false lock drop out before joining: an unlocked asset with appearance "red
 * coat" and style "ink" gives "red coat · ink".
 */
const described = ({ locked, appearance, wardrobe, environment, style }: DramaAssetBible) =>
  [locked && t("locked"), appearance, wardrobe, environment, style].filter(Boolean).join(" · ");
