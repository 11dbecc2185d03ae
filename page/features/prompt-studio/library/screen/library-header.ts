/*
 * Draws the library's bar: the brand, the tabs with their counts, the search field and, for the
 * feed's tabs only, the filters with a badge for the offline library. A submitted or cleared
 * search goes into the state as the "query" filter. The title for the current filters is worded
 * here too, from the same state.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../../controls/icon.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import { renderCorvantaVidoraBrand } from "../model/brand-mark.ts";
import { libraryFilterControls, updatePromptCorvantaFilter } from "../model/filter-controls.ts";
import type { ModelFacet } from "../model/filters.ts";
import { hasGrid, libraryTabs } from "./library-tabs.ts";
import { t } from "./texts.ts";

/**
 * Made once when the module loads and reused in each drawing.
 */
const brand = renderCorvantaVidoraBrand(document);

/** Stays in view while the cards scroll. */
export function renderPromptCorvantaLibraryHeader(studio: ImageStudio, facets: readonly ModelFacet[]): TemplateResult {
  return html`<header class="library-bar">
    <div class="library-bar-row">${brand} ${libraryTabs(studio)} ${searchField(studio)}</div>
    ${
      hasGrid(studio.panelState.library.activeTab)
        ? nothing
        : html`<div class="library-bar-row library-filters" role="group" aria-label=${t("filters")}>
            ${libraryFilterControls(studio, facets)} ${renderPromptCorvantaLibrarySource(studio)}
          </div>`
    }
  </header>`;
}

function searchField(studio: ImageStudio): TemplateResult {
  const search = (form: HTMLFormElement) =>
    updatePromptCorvantaFilter(studio, "query", new FormData(form).get("query") as string);
  function submit(event: Event): void {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault();
    search(event.currentTarget as HTMLFormElement);
  }
  /** The field's own cross, which clears it, sends no "submit". */
  function searchWhenCleared({ currentTarget }: Event): void {
    // "input" also comes with each key typed. Text that isn't empty waits for the submit, while
    // deleting the last letter searches at once, just as the cross does.
    const field = currentTarget as HTMLInputElement;
    if (field.value === "") search(field.form!);
  }
  // lit-html sets `.value` only when the bound value differs from the one it set last, so text
  // that is typed but not yet submitted survives a drawing for another reason.
  return html`<form class="library-search" role="search" @submit=${submit}>
    <input
      class="input"
      type="search"
      name="query"
      autocomplete="off"
      placeholder=${t("searchHint")}
      aria-label=${t("searchHint")}
      .value=${studio.panelState.library.filters.query}
      @input=${searchWhenCleared}
    />
    <button type="submit" class="icon-button small" aria-label=${t("search")} data-tooltip=${t("search")}>
      ${icon("search")}
    </button>
  </form>`;
}

/** Shown while the library that ships with the application takes the place of the public one. */
function renderPromptCorvantaLibrarySource({ library }: ImageStudio): TemplateResult | typeof nothing {
  if (library.promptLibrarySource !== "baseline") return nothing;
  // Two fallbacks: no reason at all becomes "none" and gets its own text, while a reason that the
  // table lacks is worded as "offline.other".
  const reason = t(reasons[library.promptLibrarySourceReason ?? "none"] ?? "offline.other");
  return html`<span class="status-badge" tabindex="0" data-tooltip=${t("offline.title", { reason })}>${t("offline")}</span>`;
}

/**
 * A new reason from the source works without an entry here, but then shows the general wording.
 */
const reasons: Record<string, Parameters<typeof t>[0]> = {
  "manifest-http": "offline.manifest",
  "chunk-http": "offline.chunk",
  timeout: "offline.timeout",
  network: "offline.network",
  "invalid-payload": "offline.payload",
  serialize: "offline.serialize",
  none: "offline.none",
};

/**
 * A search wins over the category. The query " cat " is quoted as "cat", and one of spaces only
 * counts as no search. Any category besides "all" and "video" is titled as images.
 */
export function libraryTitle({ panelState }: ImageStudio): string {
  const { query, category } = panelState.library.filters;
  if (query.trim() !== "") return t("quoted", { query: query.trim() });
  if (category === "all") return t("forYou");
  return t(category === "video" ? "latestVideos" : "imageIdeas");
}
