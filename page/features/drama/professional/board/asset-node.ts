import { html, type TemplateResult } from "lit-html";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { assetImage } from "../../asset-image.ts";
import { assetNode } from "../../look/canvas.ts";
import type { BoardView } from "./board-view.ts";
import { t } from "./texts.ts";

/** An asset, with a button for each shot that may refer to it. */
export function assetContent({ canvas, shots }: BoardView, asset: DramaAssetRevision): TemplateResult {
  const isPerson = asset.kind === "character" || asset.kind === "subject";
  return assetNode({
    icon: asset.mimeType.startsWith("video/") ? "movie" : isPerson ? "user" : "photo",
    name: asset.name,
    media: assetImage(canvas.options.images, asset),
    kind: t(asset.kind),
    targets: shots.map(({ shot, number, references }, index) => {
      const isActive = references.includes(asset.id);
      return html`<button
        type="button"
        class=${isActive ? "active" : ""}
        data-reference-asset=${asset.id}
        data-reference-shot=${shot.id}
        aria-pressed=${isActive}
        aria-label=${t(isActive ? "dropReference" : "addReference", { asset: asset.name, number: index + 1 })}
        @click=${() =>
          shot.referenceMode === "frames"
            ? canvas.rooms.board.select(shot.id)
            : canvas.rooms.inspector.toggleReference(shot.id, asset.id)}
      >
        ${number}
      </button>`;
    }),
  });
}
