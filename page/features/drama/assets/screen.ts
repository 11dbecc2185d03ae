/*
 * Draws the whole asset library from the library object: the head with search and upload, the
 * filters, the cards and the detail of the selected asset. Nothing is kept here between drawings.
 * Each control writes its choice into the library object and calls library.render(), and the next
 * drawing works out lists, counts and cards anew.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { tabList } from "../../../controls/panels/tabs.ts";
import { nearEnd } from "../../prompt-studio/library/near-end.ts";
import { readingPlace, studioPlace } from "../../prompt-studio/look/places.ts";
import { dramaAction } from "../look/action.ts";
import { assetCard } from "./cards.ts";
import { assetDetail } from "./detail.ts";
import { listInScope, ofType, refreshQuietly, shownAssets } from "./lists.ts";
import type { AssetFilter, AssetLibrary, AssetScope } from "./state.ts";
import { t } from "./texts.ts";
import { openUploadDialog } from "./upload/dialog.ts";
import "../look/look.css";

/** More cards are drawn, and their pictures read, when the user comes near the end. */
export const PAGE_SIZE = 48;

/**
 * The order of the chips. The literal types let each value form a text key such as "filter.scene".
 */
const FILTERS = ["all", "character", "scene"] as const satisfies AssetFilter[];

export function drawScreen(library: AssetLibrary, panel: HTMLElement): void {
  render(
    html`<section class="drama-assets" aria-label=${t("title")}>
      ${head(library)} ${filters(library)}
      <div class="drama-assets-body">
        <div class="drama-assets-grid" data-drama-library>${cards(library)}</div>
        <aside class="drama-assets-detail" data-drama-asset-detail-body>${assetDetail(library)}</aside>
      </div>
    </section>`,
    panel,
  );
}

/** What the library looked like last must not appear for a moment when it is opened again. */
export const clearScreen = (panel: HTMLElement): void => void render(nothing, panel);

function head(library: AssetLibrary): TemplateResult {
  const { query, status, project, projectAssets } = library;
  function search(event: Event): void {
    // Searching only narrows the lists that were already read, so no request is made while the
    // user types.
    library.query = (event.target as HTMLInputElement).value;
    library.render();
  }
  // A status message takes the place of the count until it is emptied. The search field is set as
  // a property, because the attribute would no longer change the text once the user has typed.
  return html`<header class="view-head drama-assets-head">
    ${dramaAction({ label: t("back"), icon: "arrow-left", kind: "quiet", run: library.leave })}
    <h2>${t("title")}</h2>
    <p role="status">
      ${status || html`<span data-drama-added-count>${project === undefined ? t("kept") : t("added", { count: projectAssets.length })}</span>`}
    </p>
    <input
      type="search"
      class="input"
      data-drama-assets-search
      placeholder=${t("search")}
      aria-label=${t("search")}
      .value=${query}
      @input=${search}
    />
    ${dramaAction({ label: t("upload"), icon: "upload", kind: "primary", large: true, run: () => openUploadDialog(library) })}
  </header>`;
}

function filters(library: AssetLibrary): TemplateResult {
  const { scope, type, project } = library;
  // The chips count all assets of their type in this scope, whatever is searched for. The number
  // of shown assets below follows the search and the chosen type as well.
  const list = listInScope(library);
  const scopes = (["library", "project"] as const).map((value) => ({ value, label: t(`scope.${value}`) }));
  function chooseType(chosen: AssetFilter): void {
    library.type = chosen;
    library.render();
  }
  return html`<div class="drama-assets-filters">
    ${tabList<AssetScope>({
      name: "drama-assets-scope",
      label: t("scope.label"),
      value: scope,
      options: project === undefined ? scopes.slice(0, 1) : scopes,
      choose(chosen) {
        library.scope = chosen;
        library.render();
      },
    })}
    <div role="group" aria-label=${t("filter.label")}>
      ${FILTERS.map(
        (value) =>
          html`<button
            type="button"
            class="filter-chip"
            data-drama-assets-filter=${value}
            aria-pressed=${value === type}
            @click=${() => chooseType(value)}
          >
            ${t(`filter.${value}`)}<small data-drama-count=${value}>${ofType(list, value).length}</small>
          </button>`,
      )}
    </div>
    <p data-drama-visible-count>${t("shown", { count: shownAssets(library).length })}</p>
  </div>`;
}

/** While the lists are read again, the cards stay as they were. */
function cards(library: AssetLibrary): unknown {
  const { loadState, loadError } = library;
  // The order of the cases matters. A failure replaces even cards that were read before, while a
  // new read shows its placeholder only if there are no cards to keep.
  if (loadState === "failed") {
    const action = { label: t("retry"), run: () => void refreshQuietly(library) };
    return studioPlace({ icon: "cloud-off", title: loadError, action });
  }
  const list = listInScope(library);
  if (loadState === "loading" && list.length === 0) return readingPlace(t("reading"));
  const shown = shownAssets(library);
  // An empty result means that nothing matches if the scope has assets, and that there are none
  // yet if it hasn't.
  if (shown.length === 0) return studioPlace({ icon: "photo-search", title: t(list.length > 0 ? "noMatch" : "empty") });
  const showMore = () => {
    library.limit += PAGE_SIZE;
    library.render();
  };
  // Cards are keyed by id, so that each keeps its own elements when the list is filtered. With 60
  // matches and a limit of 48, 48 cards and the marker are drawn; coming near it raises the limit
  // to 96, all 60 appear and the marker goes.
  return html`${repeat(
    shown.slice(0, library.limit),
    ({ id }) => id,
    (asset) => assetCard(library, asset),
  )}
  ${shown.length > library.limit ? html`<div ${nearEnd(showMore)}></div>` : nothing}`;
}
