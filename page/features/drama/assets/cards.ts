/*
 * Draws one asset of the library as a picture card that selects the asset when opened, and marks
 * it if it belongs to the open project.
 */
import { html, type TemplateResult } from "lit-html";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { pictureCard } from "../../prompt-studio/look/picture-card.ts";
import { iconAction } from "../../prompt-studio/look/task-card.ts";
import { cardActions } from "./asset-actions.ts";
import { assetPreview } from "./preview.ts";
import { type AssetLibrary, isInProject } from "./state.ts";
import { t } from "./texts.ts";
import { selectAsset } from "./usage.ts";

export function assetCard(library: AssetLibrary, asset: DramaAssetRevision): TemplateResult {
  const { id, name, kind } = asset;
  // The foot appears from revision 2 on: for revision 1 the condition is false, and spreading
  // false adds no member. The actions come from cardActions, so this card decides nothing about
  // what is allowed.
  return html`<article
    class="picture-card"
    data-drama-asset-card=${id}
    aria-current=${id === library.selected ? "true" : "false"}
  >
    ${pictureCard({
      media: assetPreview(library.images, asset),
      openLabel: t("details", { name }),
      open: () => selectAsset(library, id),
      kicker: isInProject(library, asset) ? `${t(kind)} · ${t("attached")}` : t(kind),
      title: name,
      ...(asset.revision > 1 && { foot: t("revision", { revision: asset.revision }) }),
      actions: cardActions(library, asset).map(iconAction),
    })}
  </article>`;
}
