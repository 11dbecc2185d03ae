/*
 * Draws the files that the film is made from into the lasting `materialSlots` element. `SLOTS`
 * names the single-file places of the current mode; the remaining references follow as plain
 * tiles, then a note and the progress of an upload. Buttons that pick a file have no click handler
 * here and only carry their role in a data attribute. Removing a file replaces the studio's state
 * and asks for a new drawing.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { VideoMode } from "../../../../../shared/account/media-models.ts";
import { progressBar } from "../../../../controls/content/progress.ts";
import { icon } from "../../../../controls/icon.ts";
import { isTakingReferences } from "../references/library-import.ts";
import type { PickerRole } from "../references/picker-roles.ts";
import { t as referenceText } from "../references/texts.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import { referenceMedia } from "./reference-media.ts";
import { t } from "./texts.ts";

type SlotRole = Exclude<PickerRole, "reference">;

/** The places of a mode that hold one file each. */
const SLOTS: Readonly<Record<VideoMode, readonly SlotRole[]>> = {
  text: [],
  "first-frame": ["first_frame"],
  "first-last-frame": ["first_frame", "last_frame"],
  reference: [],
  edit: ["reference_video"],
  extend: ["reference_video"],
};

export function renderMaterialSlots(studio: VideoStudio): void {
  const { mode, providerId, references } = studio.state;
  const slots = SLOTS[mode];
  // References whose role has no place in this mode stay visible and removable. In "first-frame"
  // mode with a first and a last frame, the first fills its slot and the last lands here.
  const others = references.filter(({ role }) => !slots.some((slot) => slot === role));
  // Decides only whether more files can be added; tiles that are already there are drawn either
  // way.
  const takesOthers = mode === "reference" || (mode === "edit" && providerId !== "velmora");
  // The other tiles are keyed by id, so taking one from the middle keeps the elements of its
  // neighbours instead of filling them with different media.
  render(
    html`<div class="reference-row" role="group" aria-label=${t(mode === "reference" || mode === "edit" ? "reference" : "frames")}>
        ${slots.map((role) => slot(studio, role))}
        ${repeat(
          others,
          ({ id }) => id,
          (reference) => tile(studio, reference, referenceText(`kind.${reference.kind}`)),
        )}
        ${takesOthers ? addButton(studio, "reference") : nothing}
      </div>
      ${note(mode, providerId)} ${uploadProgress(studio)}`,
    studio.elements.materialSlots,
  );
}

function slot(studio: VideoStudio, role: SlotRole): TemplateResult {
  // Relies on one reference per slot role: a second with the same role would be missing here and
  // is left out of the other tiles too.
  const reference = studio.state.references.find((one) => one.role === role);
  return reference ? tile(studio, reference, t(`slot.${role}`), role) : addButton(studio, role);
}

/** `slotRole` makes the picture a button that replaces it. */
function tile(
  studio: VideoStudio,
  reference: PromptCorvantaVideoReference,
  caption: string,
  slotRole?: SlotRole,
): TemplateResult {
  const { id, name } = reference;
  const media = referenceMedia(studio, reference);
  // Replacing and removing are locked together while the studio takes no references, so the list
  // doesn't change under such work.
  const isLocked = !isTakingReferences(studio);
  return html`<figure class="reference-tile" data-tooltip=${name}>
    ${
      slotRole
        ? html`<button
            type="button"
            class="picture"
            data-prompt-corvanta-video-pick-role=${slotRole}
            aria-label="${caption} ${name}"
            ?disabled=${isLocked}
          >
            ${media}
          </button>`
        : html`<div class="picture">${media}</div>`
    }
    <figcaption>${caption}</figcaption>
    <button
      type="button"
      class="remove"
      aria-label=${referenceText("removeNamed", { name })}
      data-tooltip=${referenceText("remove")}
      ?disabled=${isLocked}
      @click=${() => removeReference(studio, id)}
    >
      ${icon("x")}
    </button>
  </figure>`;
}

function addButton(studio: VideoStudio, role: PickerRole): TemplateResult {
  // In edit mode the film has its own slot, so the general button adds something extra and gets
  // its own wording.
  const isExtra = role === "reference" && studio.state.mode === "edit";
  // There is no hint for "reference", and the small line below is left out for that role. A new
  // slot role needs an entry here.
  const hint = { first_frame: t("pictureOnly"), last_frame: t("pictureOnly"), reference_video: t("movieOnly") };
  return html`<button
    type="button"
    class="add-tile"
    data-prompt-corvanta-video-pick-role=${role}
    aria-label=${isExtra ? t("addToEditFull") : nothing}
    ?disabled=${!isTakingReferences(studio)}
  >
    ${role === "reference_video" ? icon("movie") : icon("photo-plus")}
    <span>${isExtra ? t("addToEdit") : t(`add.${role}`)}</span>
    ${role === "reference" ? nothing : html`<small>${hint[role]}</small>`}
  </button>`;
}

function removeReference(studio: VideoStudio, id: string): void {
  // Filters the list as it is at the click, not as it was when the tile was drawn, so references
  // added since then are kept.
  studio.state = { ...studio.state, references: studio.state.references.filter((reference) => reference.id !== id) };
  // Else the same file could not be chosen again.
  studio.elements.referenceInput.value = "";
  // Assigning the state draws nothing by itself.
  studio.render();
}

function note(mode: VideoMode, providerId: string): TemplateResult | typeof nothing {
  // The same condition that offers the extra button in edit mode, so note and button appear
  // together. Change both at once.
  if (mode === "edit" && providerId !== "velmora") return html`<p class="hint">${t("editNote")}</p>`;
  return mode === "extend" ? html`<p class="hint">${t("extendNote")}</p>` : nothing;
}

function uploadProgress({ referenceUpload }: VideoStudio): TemplateResult | typeof nothing {
  if (!referenceUpload) return nothing;
  // `completed` counts finished files, while the text names the one in work: 0 of 3 done reads as
  // number 1, 2 of 3 done as number 3.
  const { completed, total } = referenceUpload;
  return html`<div class="progress-line">
    <span role="status">${t("preparing", { number: completed + 1, total })}</span>
    ${progressBar(t("uploading"))}
  </div>`;
}
