import { addPromptCorvantaVideoFiles } from "../references/add-files.ts";
import { openPromptCorvantaVideoPicker } from "../references/picker.ts";
import { type PickerRole, pickerRoleMatchesMode } from "../references/picker-roles.ts";
import type { VideoStudio } from "../studio.ts";

const MARK = "[data-prompt-corvanta-video-pick-role]";

/** Makes the places of the references take files that are chosen or dropped. */
export function bindMaterialArea(studio: VideoStudio): void {
  const { materialSlots, referenceInput } = studio.elements;

  // Enter and Space arrive as a click, too.
  materialSlots.addEventListener("click", ({ target }) => {
    const place = (target as Element).closest<HTMLElement>(MARK);
    if (place) openPromptCorvantaVideoPicker(studio, roleOf(place), place);
  });
  referenceInput.addEventListener("change", () => {
    const files = [...(referenceInput.files ?? [])];
    // Else the same file could not be chosen again.
    referenceInput.value = "";
    addPromptCorvantaVideoFiles(studio, files, roleOf(referenceInput));
  });

  materialSlots.addEventListener("dragover", (event) => {
    if (!event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    markPlace(materialPickerRole(studio, event.target));
  });
  materialSlots.addEventListener("dragleave", () => markPlace());
  materialSlots.addEventListener("drop", (event) => {
    markPlace();
    event.preventDefault();
    const files = [...(event.dataTransfer?.files ?? [])];
    addPromptCorvantaVideoFiles(studio, files, materialPickerRole(studio, event.target));
  });

  function markPlace(role?: PickerRole): void {
    for (const place of materialSlots.querySelectorAll<HTMLElement>(MARK)) {
      place.classList.toggle("is-dragover", roleOf(place) === role);
    }
  }
}

/** The role of the place under the pointer; between the places, that of the one that is still free. */
function materialPickerRole(studio: VideoStudio, target: EventTarget | null): PickerRole | undefined {
  const place = target instanceof Element && target.closest<HTMLElement>(MARK);
  if (place) return roleOf(place);
  if (pickerRoleMatchesMode(studio, "reference")) return "reference";
  const free = studio.elements.materialSlots.querySelector<HTMLElement>(`.add-tile${MARK}`);
  return free ? roleOf(free) : undefined;
}

const roleOf = ({ dataset }: HTMLElement) => dataset.promptCorvantaVideoPickRole as PickerRole;
