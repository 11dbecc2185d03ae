/*
 * Draws the view in which the content of the chosen style is filled in: the shot with its markers,
 * and the editors for its fields. Schema and draft are walked together by index, the schema giving
 * the rules and the draft the values. Editors and markers share ids through data-marker, so focus
 * in an editor is stored in the state and lights up the matching marker at the next drawing. The
 * same attribute serves to find an input again after a list was reshaped.
 */
import { html, nothing } from "lit-html";
import type { ClipCustomizationSchema } from "../../../../../shared/video/clip-customization/schema.ts";
import type { ClipTiming } from "../../../../../shared/video/clip-customization/spec.ts";
import type { ClipCustomizationDraft } from "../../clip/draft.ts";
import { contextStrip, formatNote } from "../context-strip.ts";
import { hasOwnClip } from "../own-clip.ts";
import type { Workbench } from "../panel-state.ts";
import { schemaOf, type VideoReelmarkPanelStyle, worded } from "../panel-styles.ts";
import { preview } from "../previews.ts";
import { customizationFieldMarkup } from "./field-editors.ts";
import { schemaLabel, t } from "./texts.ts";

export function customizationWorkbench(
  workbench: Workbench,
  style: VideoReelmarkPanelStyle,
  draft: ClipCustomizationDraft,
): unknown {
  const { state } = workbench;
  const schema = schemaOf(style);
  // The closest marker wins, so focus in a row or slot marks that row or slot and not the whole
  // field around it. Where there is no marker, undefined is stored and none is active.
  function highlightMarker(event: Event): void {
    state.focusedMarker = (event.target as Element).closest<HTMLElement>("[data-marker]")?.dataset.marker;
    workbench.draw();
  }
  // A style that is fixed or insufficient gets an explanation in place of editors.
  const editors =
    schema.support === "fixed" || schema.support === "insufficient"
      ? html`<h4>${t(schema.support)}</h4>
          <p class="reelmark-note">${t(`${schema.support}Detail`)}</p>`
      : schema.fields.map((field, index) => customizationFieldMarkup(workbench, field, draft.fields[index]));
  // One that was only being filled in has no hash yet.
  const isOfLastVideo = state.lastClip?.specHash && draft.styleKey === state.lastClip.styleKey;
  // Marker placement repeats after four, so the fifth marker gets placement 0 again. The list is
  // hidden from assistive technology, as its labels are repeated by the editors.
  return html`${contextStrip(workbench)} ${formatNote(state, style)}
    <div class="reelmark-customization" data-editor-family=${schema.editorFamily ?? "read_only"}>
      <section class="reelmark-stage" aria-label=${t("shotPreview")}>
        <h3>${worded(style, "name")}</h3>
        <div class="reelmark-map">
          ${hasOwnClip(style.key) ? workbench.ownClip.markup(worded(style, "name")) : preview(style, "eager")}
          <ul aria-hidden="true">
            ${markersOf(schema).map(
              ({ id, label }, index) =>
                html`<li data-placement=${index % 4} ?data-active=${id === state.focusedMarker}>${schemaLabel(label)}</li>`,
            )}
          </ul>
        </div>
        <p>${worded(style, "description")}</p>
        ${hasOwnClip(style.key) ? nothing : html`<p class="reelmark-note">${t("sampleShown")}</p>`}
      </section>
      <section class="reelmark-editors" aria-label=${t("adjust")} @focusin=${highlightMarker}>
        ${isOfLastVideo ? html`<p class="reelmark-note">${t("lastClip")}</p>` : nothing}
        ${editors}
        <p class="reelmark-note">${templateDurationLabel(schema.timing)}</p>
      </section>
    </div>`;
}

/**
 * A field with rows or slots gives one marker for each of them, any other field gives one for
 * itself. A text field and a field of three rows make four markers.
 */
function markersOf({ fields }: ClipCustomizationSchema): { id: string; label: string }[] {
  return fields.flatMap((field) => {
    if ("rows" in field) return field.rows.map(({ rowId, label }) => ({ id: rowId, label }));
    if ("slots" in field) return field.slots.map(({ slotId, label }) => ({ id: slotId, label }));
    return { id: field.fieldId, label: field.label };
  });
}

/**
 * Rounded to one decimal, and Number drops a zero at the end: 100 frames at 30 fps give 3.3
 * seconds, 90 frames give 3 and not 3.0.
 */
const templateDurationLabel = ({ fps, durationInFrames }: ClipTiming): string =>
  t("duration", { seconds: Number((durationInFrames / fps).toFixed(1)), fps });

/**
 * Runs at the end of each drawing. The request stays in the state until its input is found, so a
 * drawing that does not contain it yet does not lose it.
 */
export function focusPendingCustomizationField({ state, elements }: Workbench): void {
  if (!state.pendingCustomizationFocus) return;
  const { fieldId, index } = state.pendingCustomizationFocus;
  // The index counts the inputs within the field, so 0 is the first. The id is escaped because it
  // is put into a selector.
  const input = elements.content.querySelectorAll<HTMLElement>(`[data-marker="${CSS.escape(fieldId)}"] input`)[index];
  if (!input) return;
  // Cleared before the focus is set: focusing fires focusin, whose handler draws again and comes
  // back here.
  state.pendingCustomizationFocus = undefined;
  input.scrollIntoView({ block: "nearest" });
  input.focus();
}
