/*
 * Draws a preset as a button with picture, title and description. A click goes through the
 * controls' wrapper before the preset is chosen, so a stale or inactive card does nothing. Pointer
 * and keyboard focus both start the preview, and leaving or losing focus ends it. If the picture
 * cannot be loaded, the card goes on with its text alone.
 */
import { html, nothing } from "lit-html";
import { pictureAddress, pictureSize } from "../art/draw-picture.ts";
import { legacyPreset } from "../catalog/lookups.ts";
import type { ThreadStarterPreset } from "../catalog/records.ts";
import type { Controls } from "./controls.ts";

export function presetCard(preset: ThreadStarterPreset, controls: Controls) {
  const preview = (event: Event) => controls.preview(event.currentTarget as Element, preset);
  return html`<button
    type="button"
    class="thread-starter-task-card thread-starter-task-card-art-layout thread-starter-task-card-with-art"
    data-preset=${preset.id}
    aria-pressed=${legacyPreset(preset.id) ? nothing : preset.id === controls.selectedId}
    ?disabled=${controls.disabled}
    @click=${controls.click(() => controls.choose(preset))}
    @pointerenter=${preview}
    @focus=${preview}
    @pointerleave=${controls.endPreview}
    @blur=${controls.endPreview}
  >
    <img
      alt=""
      draggable="false"
      loading="lazy"
      decoding="async"
      width=${pictureSize.width}
      height=${pictureSize.height}
      src=${pictureAddress(preset.drawing)}
      @error=${dropPicture}
    />
    <strong>${preset.title}</strong>
    <small>${preset.description}</small>
  </button>`;
}

function dropPicture(event: Event): void {
  const picture = event.target as Element;
  // The class goes first, because a removed picture no longer has a parent through which to reach
  // the card.
  picture.parentElement?.classList.remove("thread-starter-task-card-with-art");
  picture.remove();
}
