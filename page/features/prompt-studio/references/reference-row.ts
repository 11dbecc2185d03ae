// The place of a task's references in the creator: where they come in, and each one with its role.
import { html, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import {
  IMAGE_REFERENCE_ROLES,
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
} from "../../../../shared/media/reference-limits.ts";
import { selectControl } from "../../../controls/choice.ts";
import { addTile, referenceTile } from "../look/pictures.ts";
import { studioSection } from "../look/studio-layout.ts";
import { iconAction } from "../look/task-card.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { ReferenceTarget } from "../studio/panel-state.ts";
import type { ReferenceImage } from "../tasks/image-task.ts";
import {
  changeReferences,
  editableTask,
  handlePromptCorvantaReferenceFiles,
  handlePromptCorvantaReferencePasteFallback,
} from "./add-references.ts";
import { openPromptCorvantaReferenceLibrary } from "./picker/open-reference-library.ts";
import { removePromptCorvantaReferenceImage, setPromptCorvantaReferenceImageRole } from "./reference-image.ts";
import { referenceRoleLabel, t } from "./texts.ts";
import "./references.css";

/** Draws the references of the selected task. */
export function renderPromptCorvantaReferencePreview(studio: ImageStudio): void {
  const { referenceImages, selectedTaskId } = studio.panelState.creator;
  // The handlers below keep the id of the task that was selected at this drawing and pass it on
  // with the files, so that slow work still names the task it was started for.
  const target: ReferenceTarget = { taskId: selectedTaskId, role: "other" };
  // A task that `editableTask` doesn't return is still drawn, with its controls for roles,
  // removal, adding and the library disabled.
  const isLocked = !editableTask(studio, selectedTaskId);
  const limits = { count: referenceImages.length, max: MAX_PROMPT_CORVANTA_REFERENCE_IMAGES };
  // Both buttons open the same library and differ in the tab that they ask for.
  const library = (tab: "characters" | "favorites", icon: string) =>
    iconAction({
      label: t(tab),
      icon,
      disabled: isLocked,
      run: () => openPromptCorvantaReferenceLibrary(studio, "image", tab),
    });
  render(
    html`<div
      class="reference-zone"
      @dragover=${showDrop}
      @dragleave=${hideDrop}
      @drop=${(event: DragEvent) => takeDrop(studio, event, target)}
    >
      ${studioSection(
        t("references"),
        html`<div class="reference-row">
            ${repeat(
              referenceImages,
              ({ id }) => id,
              (image, index) => tile(studio, selectedTaskId, image, index + 1, isLocked),
            )}
            ${addTile({
              label: t("add"),
              hint: t("drop", limits),
              disabled: isLocked || limits.count >= limits.max,
              pick: () => choosePromptCorvantaReferenceFiles(studio, target),
            })}
          </div>
          <p class="hint" role="status">${studio.referencesUnderWay > 0 ? t("preparing") : studio.referenceProblem}</p>
          <input
            type="file"
            hidden
            multiple
            accept="image/png,image/jpeg,image/webp"
            @change=${(event: Event) => takeChosen(studio, event.target as HTMLInputElement, target)}
          />`,
        html`<small data-tooltip=${t("count", limits)}>${limits.count} / ${limits.max}</small>
          ${library("characters", "users")} ${library("favorites", "heart")}`,
      )}
    </div>`,
    studio.elements.references,
  );
}

/**
 * Turns one reference into a tile. Without a data URL, as for a reference read back from a bare
 * path, its name stands in for the picture. `position` counts from 1 and serves the labels alone:
 * changes find their reference by id, so they can't slip to a neighbour when the list has changed
 * since the drawing.
 */
function tile(
  studio: ImageStudio,
  taskId: string,
  { id, name, dataUrl, role }: ReferenceImage,
  position: number,
  isLocked: boolean,
): TemplateResult {
  return referenceTile({
    name,
    media: dataUrl ? html`<img src=${dataUrl} alt=${name} />` : html`<span class="reference-name">${name}</span>`,
    role: selectControl({
      label: t("role", { position, name }),
      value: role,
      options: IMAGE_REFERENCE_ROLES.map((value) => ({ value, label: referenceRoleLabel(value) })),
      disabled: isLocked,
      // The change is a function of the list that `changeReferences` hands in, not of the one
      // drawn here. Choosing the role that the reference already has gives back the same list.
      choose: (chosen) =>
        changeReferences(studio, taskId, (images) => setPromptCorvantaReferenceImageRole(images, id, chosen)),
    }),
    remove: {
      label: t("remove", { position, name }),
      disabled: isLocked,
      run: () => changeReferences(studio, taskId, (images) => removePromptCorvantaReferenceImage(images, id)),
    },
  });
}

/** Opens the system's file chooser. `target` is what the chosen pictures will be for. */
export function choosePromptCorvantaReferenceFiles(studio: ImageStudio, target: ReferenceTarget): void {
  // The chooser answers later, through the `change` event of the hidden input. The target waits on
  // the studio until `takeChosen` picks it up there.
  studio.referenceTarget = target;
  // The input is part of the drawn row; without it, nothing opens.
  studio.elements.references.querySelector<HTMLInputElement>("input[type=file]")?.click();
}

function takeChosen(studio: ImageStudio, input: HTMLInputElement, selected: ReferenceTarget): void {
  // Copied into an array first, because resetting the value below also drops the input's
  // selection.
  const files = [...(input.files ?? [])];
  // The stored target is used once and then cleared, so that it doesn't carry over to a later
  // choice. Without one, the target of the last drawing counts.
  const target = studio.referenceTarget ?? selected;
  studio.referenceTarget = undefined;
  // Otherwise the same file can't be chosen again.
  input.value = "";
  void handlePromptCorvantaReferenceFiles(studio, files, target);
}

function showDrop(event: DragEvent): void {
  // Before the drop, a page can see the types of what is dragged but not the files. Dragged text
  // passes by without a mark.
  if (!event.dataTransfer?.types.includes("Files")) return;
  // Without this, the browser doesn't allow a drop here.
  event.preventDefault();
  (event.currentTarget as Element).classList.add("is-dragover");
}

/**
 * `dragleave` also fires when the pointer moves onto a child of the zone. `relatedTarget` is then
 * the element that it enters, which lies inside, so the mark stays. It goes once the pointer
 * enters something outside, or when there is no such element, as on leaving the window.
 */
function hideDrop({ currentTarget, relatedTarget }: DragEvent): void {
  const zone = currentTarget as Element;
  if (!(relatedTarget instanceof Node && zone.contains(relatedTarget))) zone.classList.remove("is-dragover");
}

function takeDrop(studio: ImageStudio, event: DragEvent, target: ReferenceTarget): void {
  // Keeps the browser from opening the dropped file in place of the page. No `dragleave` follows a
  // drop, so the mark has to be removed here as well.
  event.preventDefault();
  (event.currentTarget as Element).classList.remove("is-dragover");
  void handlePromptCorvantaReferenceFiles(studio, [...(event.dataTransfer?.files ?? [])], target);
}

/**
 * For a paste anywhere in the creator. Text stays with the field that it was meant for; office programs also put a picture
 * of it on the clipboard.
 */
export function pastePromptCorvantaReferences(studio: ImageStudio, event: ClipboardEvent): void {
  const taskId = studio.panelState.creator.selectedTaskId;
  const { clipboardData: data } = event;
  const isText = Boolean(data?.getData("text/plain"));
  // The clipboard's data can be read only while the event is handled, so the files are taken out
  // before any work that waits.
  const files = [...(data?.files ?? [])];
  // Files are held back only if plain text and HTML come with them, as with copied spreadsheet
  // cells. A picture copied from a web page may bring HTML but no plain text, and is taken.
  if (files.length > 0 && !(isText && data?.getData("text/html"))) {
    event.preventDefault();
    void handlePromptCorvantaReferenceFiles(studio, files, { taskId, role: "other" });
  } else if (!isText) {
    // Reached with neither files nor plain text. The event isn't cancelled, so the field still
    // gets whatever the browser makes of the paste.
    void handlePromptCorvantaReferencePasteFallback(studio, taskId);
  }
}
