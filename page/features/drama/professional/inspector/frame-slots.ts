/*
 * Draws the two frame pickers of a shot and applies what is chosen in them. Both keep one rule: a
 * last frame needs a first frame. The last slot is locked until the first is filled, and the first
 * can't be emptied while the last is set. A valid choice replaces the shot's bindings and marks
 * the draft as changed.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaShot, DramaShotReferenceBinding } from "../../../../../shared/drama/project-records.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { assetImage } from "../../asset-image.ts";
import { assetLabel } from "../../asset-label.ts";
import { shotFrame } from "../../look/shot-frame.ts";
import { setBindings } from "../board/episode-shots.ts";
import { isRefused, type ReferencePanel, withReferences } from "./change-references.ts";
import { t } from "./texts.ts";
import { uploadButton } from "./upload.ts";

type FrameRole = "first_frame" | "last_frame";

/** The pictures with which a shot begins and ends. */
export function frameSlots(
  panel: ReferencePanel,
  shot: DramaShot,
  bindings: readonly DramaShotReferenceBinding[],
): TemplateResult {
  const { canvas } = panel;
  const pictures = canvas.draft?.assetRevisions.filter(({ mimeType }) => mimeType.startsWith("image/")) ?? [];
  const boundTo = (role: FrameRole) => bindings.find((binding) => binding.role === role)?.assetRevisionId;
  const hasFirst = boundTo("first_frame") !== undefined;

  function choose(role: FrameRole, id: string): void {
    // The empty id is the "choose a picture" entry, which clears the slot. Swapping the first
    // frame for another picture stays allowed.
    const keepsLast = role === "first_frame" && !id && boundTo("last_frame") !== undefined;
    // Called even when nothing is wrong: with undefined it clears an earlier notice and lets the
    // change through.
    if (isRefused(panel, keepsLast ? t("lastFrameStays") : undefined)) return;
    // With an empty list the old binding of this role is removed and none is added; references in
    // other roles stay.
    setBindings(shot, withReferences(bindings, role, id ? [id] : []));
    canvas.changed();
  }

  function slot(role: FrameRole, title: string): TemplateResult {
    // Undefined also when the bound asset is no picture of this project; the slot then shows the
    // placeholder and the empty choice.
    const bound = pictures.find(({ id }) => id === boundTo(role));
    const isLocked = role === "last_frame" && !hasFirst;
    return html`<div data-tooltip=${isLocked ? t("firstFrameFirst") : nothing}>
      <h3>${title}</h3>
      <div class="drama-frame">
        ${bound ? assetImage(canvas.options.images, bound) : shotFrame({ icon: "photo", empty: title })}
      </div>
      <div data-shot-frame=${role}>
        ${selectControl({
          label: title,
          value: bound?.id ?? "",
          options: [
            { value: "", label: t("choosePicture") },
            ...pictures.map((picture) => ({ value: picture.id, label: assetLabel(picture) })),
          ],
          disabled: isLocked,
          choose: (id) => choose(role, id),
        })}
      </div>
      ${uploadButton(panel, shot, role, isLocked)}
    </div>`;
  }

  return html`<div class="drama-slots">
      ${slot("first_frame", t("firstFrame"))}${slot("last_frame", t("lastFrame"))}
    </div>
    <p class="muted">${t("framesNote")}</p>`;
}
