// The library's tabs for characters and favourites.
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import {
  PROMPT_CORVANTA_CHARACTERS,
  type PromptCorvantaCharacter,
} from "../../../../shared/media/characters/catalog.ts";
import type { PromptLibraryCase } from "../../../../shared/media/library.ts";
import { selectControl } from "../../../controls/choice.ts";
import { refreshPromptCorvantaFavorites } from "../library/favourites.ts";
import { normalizeSearchText, promptLibrarySearchText } from "../library/model/search-text.ts";
import { nearEnd } from "../library/near-end.ts";
import { readingPlace, studioPlace } from "../look/places.ts";
import { type ImageStudio, updateLibrary } from "../studio/image-studio.ts";
import { createCharacterLibraryCard } from "./character-card.ts";
import {
  CHARACTER_LIBRARY_PAGE_SIZE,
  type CharacterFilters,
  characterFromFavorite,
  characterInUserLanguage,
  characterLibraryPage,
  NO_CHARACTER_FILTERS,
  PROMPT_CORVANTA_BROWSABLE_CHARACTERS,
} from "./character-catalogue.ts";
import { normalizePromptCorvantaCharacterFavorites } from "./character-favourites.ts";
import { t } from "./texts.ts";
import "./characters.css";

/** The part of the favourites that the library screen knows: its cases. */
export interface FavouriteCases {
  /**
   * Concerns the cases only; the favourite slugs have a status of their own in `favoritesStatus`.
   */
  status: "loading" | "ready" | "failed";
  /**
   * Undefined leaves the favourite without a card, and `caseLine` then counts it as missing.
   */
  find(slug: string): PromptLibraryCase | undefined;
  card(item: PromptLibraryCase): TemplateResult;
  retry(): void;
  /** Leads from the empty favourites to the pictures of the library. */
  showImages(): void;
}

/** What `characterPage` pages of the current tab hold; more are drawn when the user comes near the end. */
export function renderPromptCorvantaCharacterLibrary(studio: ImageStudio, cases: FavouriteCases): TemplateResult {
  // Any other tab that gets here shows the characters.
  const isFavorites = studio.panelState.library.activeTab === "favorites";
  return isFavorites ? favouritesGrid(studio, cases) : charactersGrid(studio);
}

function charactersGrid(studio: ImageStudio): TemplateResult {
  const { characterFilters, characterPage, filters } = studio.panelState.library;
  const wanted = { ...characterFilters, query: filters.query };
  // The returned page is limited to the pages there are. With 30 matches and page 5 requested, it
  // is 2 of 2: all 30 are drawn and nothing more is offered.
  const { items, page, pages } = characterLibraryPage(PROMPT_CORVANTA_BROWSABLE_CHARACTERS, wanted, characterPage);
  // Each change goes back to page 1, so a new choice starts with at most 24 cards. The search text
  // stays unless another is passed, as `clear` does with an empty one.
  const change = (characterFilters: CharacterFilters, query = filters.query) => {
    updateLibrary(studio, { characterFilters, characterPage: 1, filters: { ...filters, query } });
    studio.render(false);
  };
  const clear = { label: t("clear"), run: () => change({ ...NO_CHARACTER_FILTERS }, "") };
  return html`<div class="character-filters">
      ${filterNames.map((name) =>
        selectControl({
          label: t(filterLabels[name]),
          value: characterFilters[name],
          options: filterOptions(name),
          choose: (value) => change({ ...characterFilters, [name]: value }),
        }),
      )}
    </div>
    ${items.length === 0 ? studioPlace({ icon: "user-search", title: t("noMatch"), action: clear }) : nothing}
    ${grid(
      studio,
      items,
      ({ id }) => id,
      (character) => createCharacterLibraryCard(studio, character),
      page < pages,
    )}`;
}

/**
 * Told apart by the presence of `item`.
 */
type Favourite = { character: PromptCorvantaCharacter } | { item: PromptLibraryCase };

function favouritesGrid(studio: ImageStudio, cases: FavouriteCases): TemplateResult {
  const { favoritesStatus, options, panelState } = studio;
  const { favoriteSlugs, filters, characterPage } = panelState.library;
  // Without `loadFavorites` the slugs in the panel are used as they stand. With it, any status
  // other than loading or ready offers a retry.
  if (options.loadFavorites && favoritesStatus !== "ready") {
    if (favoritesStatus === "loading") return readingPlace(t("favoritesReading"));
    const retry = { label: t("retry"), run: () => void refreshPromptCorvantaFavorites(studio) };
    return studioPlace({ icon: "heart-off", title: t("favoritesFailed"), action: retry });
  }

  // The latest first.
  const slugs = normalizePromptCorvantaCharacterFavorites(favoriteSlugs).reverse();
  // A slug that is neither a character nor a known case gives no entry. Five favourites with one
  // such slug leave four here, and the difference of 1 goes to `caseLine`. The search is applied
  // afterwards, so cards that it hides don't count as missing.
  const all = slugs.flatMap((slug): Favourite[] => {
    const character = characterFromFavorite(slug);
    if (character) return [{ character }];
    const item = cases.find(slug);
    return item ? [{ item }] : [];
  });
  const matching = all.filter((favourite) => matchesQuery(favourite, filters.query));
  // Page 1 of 30 matches shows 24 and asks for more; page 2 shows all 30.
  const shown = matching.slice(0, characterPage * CHARACTER_LIBRARY_PAGE_SIZE);
  const draw = (favourite: Favourite) =>
    "item" in favourite ? cases.card(favourite.item) : createCharacterLibraryCard(studio, favourite.character);
  return html`${emptyFavourites(slugs.length, matching.length, cases)} ${caseLine(slugs.length - all.length, cases)}
  ${grid(studio, shown, slugOf, draw, shown.length < matching.length)}`;
}

const slugOf = (favourite: Favourite): string => ("item" in favourite ? favourite.item : favourite.character).slug;

/**
 * Characters go through a library page of one, so the search here follows the same rule as in the
 * characters tab. Its total is 0 or 1.
 */
function matchesQuery(favourite: Favourite, query: string): boolean {
  if ("item" in favourite) return promptLibrarySearchText(favourite.item).includes(normalizeSearchText(query));
  return characterLibraryPage([favourite.character], { ...NO_CHARACTER_FILTERS, query }, 1).total > 0;
}

/**
 * `total` counts the stored favourites, including those without a card, so the invitation to look
 * at pictures appears only when nothing is stored.
 */
function emptyFavourites(total: number, matching: number, { showImages }: FavouriteCases): unknown {
  if (total > 0) return matching === 0 ? studioPlace({ icon: "heart-search", title: t("noFavoriteMatch") }) : nothing;
  const action = { label: t("showImages"), run: showImages };
  return studioPlace({ icon: "heart", title: t("noFavorites"), text: t("noFavorites.text"), action });
}

/** Says why the grid has fewer cards than there are favourites. */
function caseLine(missing: number, { status, retry }: FavouriteCases): unknown {
  // Never negative, since each slug gives at most one card.
  if (missing === 0) return nothing;
  if (status === "loading") return html`<p class="character-note" role="status">${t("casesReading")}</p>`;
  if (status === "ready") return html`<p class="character-note">${t("casesGone", { count: missing })}</p>`;
  return html`<p class="character-note" role="status">
    ${t("casesFailed")} <button type="button" class="button small" @click=${retry}>${t("retry")}</button>
  </p>`;
}

/**
 * Shared by both tabs. The keys let `repeat` keep a card's elements with its item when the list
 * changes, so they have to be unique within the list.
 */
function grid<Item>(
  studio: ImageStudio,
  items: readonly Item[],
  keyOf: (item: Item) => string,
  card: (item: Item) => TemplateResult,
  hasMore: boolean,
): TemplateResult {
  // Reads the page at the time of the call, not at the time of the draw. The marker that triggers
  // it is drawn only while there is more.
  const showMore = () => {
    updateLibrary(studio, { characterPage: studio.panelState.library.characterPage + 1 });
    studio.render(false);
  };
  return html`<div class="character-grid">${repeat(items, keyOf, card)}</div>
    ${hasMore ? html`<div ${nearEnd(showMore)}></div>` : nothing}`;
}

/**
 * These names are also the keys of `CharacterFilters` and of a character, which lets one function
 * build the options for each filter.
 */
const filterNames = ["gender", "age", "occupation"] as const;
const filterLabels = { gender: "gender", age: "ageRange", occupation: "occupation" } as const;
/**
 * Both ends are included, and the ranges neither overlap nor leave a gap: 44 falls in the second,
 * 45 in the third.
 */
const AGES = [
  [18, 29],
  [30, 44],
  [45, 59],
  [60, 120],
] as const;

/**
 * The first option has an empty value, which the filter takes as no restriction. An age range
 * becomes a text such as 30-44, which the catalogue splits at the hyphen.
 */
function filterOptions(name: keyof CharacterFilters): { value: string; label: string }[] {
  const any = { value: "", label: t("any", { filter: t(filterLabels[name]) }) };
  if (name === "age")
    return [any, ...AGES.map(([from, to]) => ({ value: `${from}-${to}`, label: ageLabel(from, to) }))];
  // The value stays in the catalogue's own wording, because the filter compares that; only the
  // label is translated. The map keeps one option per value. Empty values are left out below, as
  // they would act like the first option.
  const labels = new Map(PROMPT_CORVANTA_CHARACTERS.map((one) => [one[name], characterInUserLanguage(one)[name]]));
  return [any, ...[...labels].filter(([value]) => value !== "").map(([value, label]) => ({ value, label }))];
}

/**
 * An upper end above 100 counts as open, so 60 to 120 is labelled by its lower end alone.
 */
const ageLabel = (from: number, to: number): string => (to > 100 ? t("yearsUp", { from }) : t("years", { from, to }));
