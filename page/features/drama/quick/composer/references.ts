/*
 * Draws the references in the composer: a chip for each chosen asset, then one button for
 * characters and one for scenes. A click on a chip changes the draft directly, while the buttons
 * open the library, which hands back its choice as a whole. Either way the change passes through
 * changeDraft, which draws the screen again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { icon } from "../../../../controls/icon.ts";
import { assetImage } from "../../asset-image.ts";
import { referenceChip } from "../../look/chips.ts";
import { dismissHint, hint } from "../hints.ts";
import type { MaterialKind, QuickScreen } from "../quick-screen.ts";
import { changeDraft } from "./change-draft.ts";
import { isBuiltin, openReferenceLibrary } from "./reference-library.ts";
import { t } from "./texts.ts";

/** The chosen references, each removed by a click, and the ways to add more. */
export function chosenReferences(screen: QuickScreen): TemplateResult {
  const { draft, assets, images } = screen.options;
  // One whose asset isn't offered any more stays in the draft.
  const chosen = draft.assetRevisionIds.flatMap((id) => assets.find((asset) => asset.id === id) ?? []);

  function remove(id: string): void {
    // Filters the ids of the draft and not the chips, so an id that has no chip survives when
    // another is removed.
    const { assetRevisionIds } = screen.options.draft;
    changeDraft(screen, { assetRevisionIds: assetRevisionIds.filter((known) => known !== id) });
  }

  const add = (kind: MaterialKind, sign: string, examples?: unknown) =>
    html`<button
      type="button"
      class="button quiet small"
      data-drama-quick-material=${kind}
      @click=${() => {
        if (kind === "character") dismissHint(screen, "role");
        openReferenceLibrary(screen, kind);
      }}
    >
      ${icon(sign)}<span class="label">${t(kind)}</span>${examples}
    </button>`;
  // Up to two example characters serve as thumbnails on the character button, whether they are
  // chosen or not.
  const examples = assets.filter(isBuiltin).slice(0, 2);
  // The "role" hint has its place only while no chosen asset is a character, so a scene alone
  // doesn't replace it.
  return html`<div class="references">
    ${repeat(
      chosen,
      ({ id }) => id,
      (asset) =>
        html`<button
          type="button"
          class="drama-chip"
          aria-label=${t("remove", { name: asset.name })}
          @click=${() => remove(asset.id)}
        >
          ${referenceChip(asset.name, assetImage(images, asset))}
        </button>`,
    )}
    ${add(
      "character",
      "user",
      examples.map((asset) => html`<span class="drama-thumb">${assetImage(images, asset)}</span>`),
    )}
    ${add("scene", "photo")} ${chosen.some(({ kind }) => kind === "character") ? nothing : hint(screen, "role")}
  </div>`;
}
