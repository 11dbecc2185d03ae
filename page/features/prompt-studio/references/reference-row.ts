// The place of a task's references in the creator: where they come in, and each one with its role.
import { html, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import {
  IMAGE_REFERENCE_ROLES,
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
} from "../../../../shared/media/reference-limits.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ReferenceTarget } from "../studio/panel-state.ts";
import type { ReferenceImage } from "../tasks/image-task.ts";
import {
  changeReferences,
  editableTask,
  handlePromptCorvantaReferenceFiles,
  handlePromptCorvantaReferencePasteFallback,
} from "./add-references.ts";
import { removePromptCorvantaReferenceImage, setPromptCorvantaReferenceImageRole } from "./reference-image.ts";
import { referenceRoleLabel, t } from "./texts.ts";
import "./references.css";

/** Draws the references of the selected task. */
export function renderPromptCorvantaReferencePreview(studio: ImageStudio): void {
  const { referenceImages, selectedTaskId } = studio.panelState.creator;
  const target: ReferenceTarget = { taskId: selectedTaskId, role: "other" };
  const isLocked = !editableTask(studio, selectedTaskId);
  const count = t("count", { count: referenceImages.length, max: MAX_PROMPT_CORVANTA_REFERENCE_IMAGES });
  render(
    html`<div
        class="reference-zone"
        @dragover=${showDrop}
        @dragleave=${hideDrop}
        @drop=${(event: DragEvent) => takeDrop(studio, event, target)}
      >
        <button
          type="button"
          class="button quiet"
          ?disabled=${isLocked}
          @click=${() => choosePromptCorvantaReferenceFiles(studio, target)}
        >
          ${icon("photo-plus")}${t("add")}
        </button>
        <span>${count}</span>
        <input
          type="file"
          hidden
          multiple
          accept="image/png,image/jpeg,image/webp"
          @change=${(event: Event) => takeChosen(studio, event.target as HTMLInputElement)}
        />
      </div>
      <p class="reference-status" role="status">${studio.referencesUnderWay > 0 ? t("preparing") : studio.referenceProblem}</p>
      <ul class="reference-row" ?hidden=${referenceImages.length === 0}>
        ${repeat(
          referenceImages,
          ({ id }) => id,
          (image, index) => tile(studio, selectedTaskId, image, index + 1, isLocked),
        )}
      </ul>`,
    studio.elements.references,
  );
}

function tile(
  studio: ImageStudio,
  taskId: string,
  { id, name, dataUrl, role }: ReferenceImage,
  position: number,
  isLocked: boolean,
): TemplateResult {
  const removeLabel = t("remove", { position, name });
  return html`<li class="reference-tile" data-tooltip=${name}>
    ${dataUrl ? html`<img src=${dataUrl} alt=${name} />` : html`<span class="reference-name">${name}</span>`}
    <span class="reference-position" aria-hidden="true">${position}</span>
    <button
      type="button"
      class="icon-button small"
      aria-label=${removeLabel}
      ?disabled=${isLocked}
      @click=${() => changeReferences(studio, taskId, (images) => removePromptCorvantaReferenceImage(images, id))}
    >
      ${icon("x")}
    </button>
    ${selectControl({
      label: t("role", { position, name }),
      value: role,
      options: IMAGE_REFERENCE_ROLES.map((value) => ({ value, label: referenceRoleLabel(value) })),
      disabled: isLocked,
      choose: (chosen) =>
        changeReferences(studio, taskId, (images) => setPromptCorvantaReferenceImageRole(images, id, chosen)),
    })}
  </li>`;
}

/** Opens the system's file chooser. `target` is what the chosen pictures will be for. */
export function choosePromptCorvantaReferenceFiles(studio: ImageStudio, target: ReferenceTarget): void {
  studio.referenceTarget = target;
  studio.elements.references.querySelector<HTMLInputElement>("input[type=file]")?.click();
}

function takeChosen(studio: ImageStudio, input: HTMLInputElement): void {
  const files = [...(input.files ?? [])];
  const target = studio.referenceTarget;
  studio.referenceTarget = undefined;
  // Otherwise the same file can't be chosen again.
  input.value = "";
  if (target) void handlePromptCorvantaReferenceFiles(studio, files, target);
}

function showDrop(event: DragEvent): void {
  if (!event.dataTransfer?.types.includes("Files")) return;
  event.preventDefault();
  (event.currentTarget as Element).classList.add("is-drop-target");
}

function hideDrop({ currentTarget, relatedTarget }: DragEvent): void {
  const zone = currentTarget as Element;
  if (!(relatedTarget instanceof Node && zone.contains(relatedTarget))) zone.classList.remove("is-drop-target");
}

function takeDrop(studio: ImageStudio, event: DragEvent, target: ReferenceTarget): void {
  event.preventDefault();
  (event.currentTarget as Element).classList.remove("is-drop-target");
  void handlePromptCorvantaReferenceFiles(studio, [...(event.dataTransfer?.files ?? [])], target);
}

/** For a paste anywhere in the creator. Text stays with the field that it was meant for. */
export function pastePromptCorvantaReferences(studio: ImageStudio, event: ClipboardEvent): void {
  const taskId = studio.panelState.creator.selectedTaskId;
  const files = [...(event.clipboardData?.files ?? [])];
  if (files.length > 0) {
    event.preventDefault();
    void handlePromptCorvantaReferenceFiles(studio, files, { taskId, role: "other" });
  } else if (!event.clipboardData?.getData("text/plain")) {
    void handlePromptCorvantaReferencePasteFallback(studio, taskId);
  }
}
