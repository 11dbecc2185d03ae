/*
 * Draws one asset of the board and, on it, a toggle for each shot of the open episode. Which
 * toggles are pressed comes from the references already worked out in the view; a click goes to
 * the inspector or the board, which make the change.
 */
import { html, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import { assetImage } from "../../asset-image.ts";
import { assetLabel } from "../../asset-label.ts";
import { assetNode } from "../../look/canvas.ts";
import type { BoardView } from "./board-view.ts";
import { t } from "./texts.ts";

/** An asset, with a button for each shot that may refer to it. */
export function assetContent(view: BoardView, asset: DramaAssetRevision): TemplateResult {
  const { canvas, shots } = view;
  const isPerson = asset.kind === "character" || asset.kind === "subject";
  // All assets together have hundreds of buttons, which few edits change.
  const shown = shots.map(({ shot, references }) => [shot.id, shot.referenceMode, references.includes(asset.id)]);
  // The guard compares its list item by item, and a fresh array would differ at each drawing, so
  // the shots are flattened to text such as "shot-1,,true,shot-2,frames,false". Whatever else the
  // buttons come to show has to join this list, or they stay stale.
  return assetNode({
    icon: asset.mimeType.startsWith("video/") ? "movie" : isPerson ? "user" : "photo",
    name: assetLabel(asset),
    media: assetImage(canvas.options.images, asset),
    kind: t(asset.kind),
    targets: guard([asset.name, currentLanguage(), String(shown)], () => referenceButtons(view, asset)),
  });
}

/**
 * A shot in "frames" mode is only selected, since a toggle couldn't tell its first frame from its
 * last.
 */
const referenceButtons = ({ canvas, shots }: BoardView, asset: DramaAssetRevision): TemplateResult[] =>
  shots.map(({ shot: { id, referenceMode }, number, references }, index) => {
    const isActive = references.includes(asset.id);
    return html`<button
      type="button"
      class=${isActive ? "active" : ""}
      data-reference-asset=${asset.id}
      data-reference-shot=${id}
      aria-pressed=${isActive}
      aria-label=${t(isActive ? "dropReference" : "addReference", { asset: asset.name, number: index + 1 })}
      @click=${() =>
        referenceMode === "frames"
          ? canvas.rooms.board.select(id)
          : canvas.rooms.inspector.toggleReference(id, asset.id)}
    >
      ${number}
    </button>`;
  });
