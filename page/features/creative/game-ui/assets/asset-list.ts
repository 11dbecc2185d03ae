/*
 * Draws the cut-outs and their versions, one tab at a time, as cards that can be ticked, renamed,
 * converted, downloaded or deleted. What is shown comes from sliceAssets and assetTab on the
 * shared GameUi. Edits put a new sliceAssets array in place instead of altering an asset, then
 * call render. The conversions run asynchronously in versions.ts and put their results into the
 * same list.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { tabList } from "../../../../controls/panels/tabs.ts";
import { iconAction } from "../../../prompt-studio/look/task-card.ts";
import type { GameUi } from "../game-ui.ts";
import { type TextKey, t } from "../texts.ts";
import { downloadAsset } from "./download-asset.ts";
import { type AssetTab, assetTabs, type SliceAsset } from "./slice-assets.ts";
import { createSvgAsset, createTransparentAsset } from "./versions.ts";

const emptyAssetTabText = (tab: AssetTab): TextKey => `${tab}Empty`;

export const assetsOfTab = ({ sliceAssets, assetTab }: GameUi): SliceAsset[] =>
  sliceAssets.filter(({ tab }) => tab === assetTab);

export function assetTabBar(gameUi: GameUi): TemplateResult {
  // A count of 0 becomes nothing, so an empty tab shows its label without a number.
  const count = (tab: AssetTab) => gameUi.sliceAssets.filter((asset) => asset.tab === tab).length || nothing;
  return html`<div id="game-ui-asset-tab-bar">
    ${tabList({
      name: "game-ui-asset",
      label: t("assetTabs"),
      value: gameUi.assetTab,
      options: assetTabs.map((value) => ({ value, label: html`${t(value)} <small>${count(value)}</small>` })),
      choose(tab) {
        gameUi.assetTab = tab;
        gameUi.render();
      },
    })}
  </div>`;
}

export function renderAssetList(gameUi: GameUi): TemplateResult {
  const assets = assetsOfTab(gameUi);
  return html`<div id="game-ui-asset-list" data-tab=${gameUi.assetTab}>
    ${gameUi.assetTab === "transparent" ? renderTransparentControls(gameUi) : nothing}
    ${assets.length === 0 ? html`<p class="hint">${t(emptyAssetTabText(gameUi.assetTab))}</p>` : nothing}
    ${repeat(
      assets,
      ({ id }) => id,
      (asset) => assetCard(gameUi, asset),
    )}
  </div>`;
}

function assetCard(gameUi: GameUi, asset: SliceAsset): TemplateResult {
  const { id, name, tab, selected, width, height, previewAddress } = asset;
  // Looks the asset up by id in the list as it is now, since versions may have been added after
  // this card was drawn.
  const change = (changed: Partial<SliceAsset>) => {
    gameUi.sliceAssets = gameUi.sliceAssets.map((each) => (each.id === id ? { ...each, ...changed } : each));
    gameUi.render();
  };
  const remove = () => {
    // An SVG version's preview is an object URL, which keeps its data in memory until it is
    // revoked. For an address of another kind this call does nothing.
    URL.revokeObjectURL(previewAddress);
    gameUi.sliceAssets = gameUi.sliceAssets.filter((each) => each.id !== id);
    gameUi.render();
  };
  const version = (label: string, make: () => unknown) =>
    html`<button type="button" class="button small" @click=${make}>${label}</button>`;
  // live compares with what a field holds now, not with the value drawn last. When a name is
  // cleared the old one is kept; without live, lit-html would see no change and leave the field
  // empty.
  return html`<article class="asset-card">
    <div class="asset-preview"><img src=${previewAddress} alt=${name} /></div>
    <div class="asset-line">
      <input
        type="checkbox"
        aria-label=${t("tick", { name })}
        .checked=${live(selected)}
        @change=${({ target }: Event) => change({ selected: (target as HTMLInputElement).checked })}
      />
      <input
        class="asset-name"
        aria-label=${t("assetName")}
        .value=${live(name)}
        @change=${({ target }: Event) => change({ name: (target as HTMLInputElement).value.trim() || name })}
      />
      <small>${width}x${height}</small>
    </div>
    <div class="asset-actions">
      ${
        tab === "original"
          ? [
              version(t("makeTransparent"), () => createTransparentAsset(gameUi, asset, false)),
              version(t("makeSvg"), () => createSvgAsset(gameUi, asset)),
            ]
          : nothing
      }
      ${iconAction({ label: t("download"), icon: "download", run: () => downloadAsset(asset) })}
      ${iconAction({ label: t("delete"), icon: "trash", run: remove })}
    </div>
  </article>`;
}

function renderTransparentControls(gameUi: GameUi): TemplateResult {
  const value = ({ target }: Event) => Number((target as HTMLInputElement).value) || 0;
  // Runs while the slider is being dragged and only updates the number; the costly work waits for
  // the change event, when it is let go.
  const follow = (event: Event) => {
    gameUi.transparentThreshold = value(event);
    gameUi.render();
  };
  const regenerate = () => {
    // Looks for ticked originals although the transparent tab is the open one, because versions
    // are made from the cut-outs.
    const ticked = gameUi.sliceAssets.filter(({ tab, selected }) => tab === "original" && selected);
    if (ticked.length === 0) return gameUi.fail("tickOriginals");
    // The runs go on side by side and each reports its own failure, so nothing is awaited. Passing
    // true replaces the older transparent versions, whereas the button on a card adds one more.
    for (const asset of ticked) void createTransparentAsset(gameUi, asset, true);
  };
  return html`<label class="threshold">
    <span>${t("threshold")}</span>
    <input
      type="range"
      min="0"
      max="120"
      .value=${live(String(gameUi.transparentThreshold))}
      @input=${follow}
      @change=${regenerate}
    />
    <output>${gameUi.transparentThreshold}</output>
  </label>`;
}
