// The row of filters above the library's feed.
import { html, type TemplateResult } from "lit-html";
import { type SelectOption, selectControl } from "../../../../controls/choice.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import {
  DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
  type ExploreSort,
  type ModelFacet,
  type PromptLibraryFilters,
} from "./filters.ts";
import { promptLibraryTaxonomyOptions, resolvePromptCorvantaTaxonomyFilters } from "./taxonomy.ts";

const t = defineTexts({
  useCase: { "zh-CN": "场景", "en-US": "Use" },
  style: { "zh-CN": "风格", "en-US": "Style" },
  subject: { "zh-CN": "主体", "en-US": "Subject" },
  model: { "zh-CN": "模型", "en-US": "Model" },
  sort: { "zh-CN": "排序", "en-US": "Order" },
  allUseCases: { "zh-CN": "全部场景", "en-US": "All uses" },
  allStyles: { "zh-CN": "全部风格", "en-US": "All styles" },
  allSubjects: { "zh-CN": "全部主体", "en-US": "All subjects" },
  allModels: { "zh-CN": "全部模型", "en-US": "All models" },
  otherModels: { "zh-CN": "其他", "en-US": "Others" },
  recommended: { "zh-CN": "推荐", "en-US": "Recommended" },
  hot: { "zh-CN": "最热", "en-US": "Most popular" },
  latest: { "zh-CN": "最新", "en-US": "Latest" },
});

/**
 * Serves both as the order of the menu and as the list of values that
 * `promptCorvantaExploreSortValue` accepts.
 */
const sorts: readonly ExploreSort[] = ["recommended", "hot", "latest"];

/** `facets` are those of the view on screen. */
export function libraryFilterControls(studio: ImageStudio, facets: readonly ModelFacet[]): TemplateResult {
  const { filters, sortMode } = studio.panelState.library;
  const { category } = filters;
  // The key names the label, the current value and the filter to change, so the three can't drift
  // apart. "all" comes first and stands for no restriction.
  const choice = (key: "useCase" | "style" | "subject" | "model", all: string, options: readonly SelectOption[]) =>
    selectControl({
      label: t(key),
      value: filters[key],
      options: [{ value: "all", label: all }, ...options],
      choose: (value) => updatePromptCorvantaFilter(studio, key, value),
    });
  return html`
    ${choice("useCase", t("allUseCases"), promptLibraryTaxonomyOptions(category, "useCases"))}
    ${choice("style", t("allStyles"), promptLibraryTaxonomyOptions(category, "styles"))}
    ${choice("subject", t("allSubjects"), promptLibraryTaxonomyOptions(category, "subjects"))}
    ${choice("model", t("allModels"), modelOptions(facets))}
    ${selectControl({
      label: t("sort"),
      value: sortMode,
      options: sorts.map((value) => ({ value, label: t(value) })),
      choose: (value) => changeSort(studio, promptCorvantaExploreSortValue(value)),
    })}
  `;
}

/**
 * Just the label of "其他" is translated; the value stays as it is, because the filter and the
 * facets are compared by it. A facet of two cases reads "Seedream 2".
 */
const modelOptions = (facets: readonly ModelFacet[]): SelectOption[] =>
  facets.map(({ value, count }) => ({ value, label: `${value === "其他" ? t("otherModels") : value} ${count}` }));

/** Sets one filter and draws the studio. */
export function updatePromptCorvantaFilter<Key extends keyof PromptLibraryFilters>(
  studio: ImageStudio,
  key: Key,
  value: PromptLibraryFilters[Key],
): void {
  const { library } = studio.panelState;
  // A narrower filter may have fewer pages, so any change but that of the page itself goes back to
  // page 1.
  const page = key === "page" ? {} : { page: 1 };
  const changed: PromptLibraryFilters = { ...library.filters, ...page, [key]: value };
  const isMediaChange = key === "category";
  // The new medium may not offer the chosen taxonomy values; those go back to "all", or the feed
  // could be empty with no matching option in the menu.
  const filters = isMediaChange ? resolvePromptCorvantaTaxonomyFilters(changed) : changed;
  showFromStart(studio, {
    filters,
    ...(isMediaChange && { activeTab: filters.category, favoritesOnly: false }),
    characterPage: 1,
  });
}

function changeSort(studio: ImageStudio, sortMode: ExploreSort): void {
  showFromStart(studio, { sortMode });
}

/**
 * Resets the scroll position, the number of visible cases, the expanded case and the scroll
 * anchor, which belong to the old feed. The change is spread last, so it wins over these defaults.
 */
function showFromStart(studio: ImageStudio, change: Partial<ImageStudio["panelState"]["library"]>): void {
  const { visibleLimit } = DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE;
  const start = { scrollTop: 0, visibleLimit, expandedSlug: null, anchor: null };
  // The state is replaced by new objects, not changed in place, so a reference taken earlier keeps
  // the old values.
  studio.panelState = {
    ...studio.panelState,
    library: { ...studio.panelState.library, ...start, ...change },
  };
  studio.render();
}

/**
 * The control hands over a plain text; one that isn't a known order becomes "recommended".
 */
export const promptCorvantaExploreSortValue = (value: string): ExploreSort =>
  sorts.find((sort) => sort === value) ?? "recommended";

/** Without a render: the one that is under way shows the result. Returns true if the view is to be asked for anew. */
export function dropVanishedModel(studio: ImageStudio, facets: readonly ModelFacet[]): boolean {
  // Facets depend on the query and the other filters, so a chosen model can lose its last case. If
  // Seedream is chosen and a new query matches only cases of GPT Image 2, the model goes back to
  // "all" and the page to 1. The facets handed in were counted without the model filter, so they
  // don't change with this.
  const { library } = studio.panelState;
  const { model } = library.filters;
  if (model === "all" || facets.some(({ value }) => value === model)) return false;
  const filters = { ...library.filters, model: "all", page: 1 };
  studio.panelState = { ...studio.panelState, library: { ...library, filters } };
  return true;
}
