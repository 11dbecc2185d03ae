// The user's favourites: slugs of library cases and of characters in one list, kept in the account of the media site. A
// studio without an account keeps them on this machine.
import { isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { characterFromFavorite } from "../characters/character-catalogue.ts";
import {
  normalizePromptCorvantaCharacterFavorites,
  togglePromptCorvantaCharacterFavorite,
} from "../characters/character-favourites.ts";
import { type ImageStudio, notifyPromptCorvanta, updateLibrary } from "../studio/image-studio.ts";

/**
 * The two `unsaved` texts differ in the remedy: an account list has to be read again after a
 * failure, a local one can simply be toggled again.
 */
const t = defineTexts({
  unavailable: {
    "zh-CN": "账号收藏暂不可用，请重新打开或刷新收藏。",
    "en-US": "Your favorites can't be read right now. Open the studio again or reload them.",
  },
  busy: {
    "zh-CN": "请等待账号收藏载入或保存完成后重试。",
    "en-US": "Your favorites are still being loaded or saved. Please try again in a moment.",
  },
  unsaved: {
    "zh-CN": "收藏未保存，请重新读取账号收藏后重试。",
    "en-US": "The favorite wasn't saved. Reload your favorites and try again.",
  },
  "unsaved.local": {
    "zh-CN": "收藏未保存，请重试。",
    "en-US": "The favorite wasn't saved. Please try again.",
  },
});

const PROMPT_CORVANTA_FAVORITES_KEY = "corvanta.library-favourites";

/**
 * With an account the panel state is the source and localStorage isn't looked at. The result is a
 * new array in both cases, so a caller may change it without touching the state.
 */
export function readPromptCorvantaFavorites({ options, panelState }: ImageStudio): string[] {
  if (options.loadFavorites) return [...panelState.library.favoriteSlugs];
  const stored = readStoredJson(PROMPT_CORVANTA_FAVORITES_KEY);
  // Stored JSON may have any shape: what isn't an array counts as no favourites, and the Set drops
  // duplicates but keeps the order of first appearance.
  return Array.isArray(stored) ? [...new Set(stored.filter(isText).filter((slug) => slug !== ""))] : [];
}

/** Whether the heart of a case or character is filled. */
export function isPromptCorvantaFavorite({ panelState }: ImageStudio, slug: string): boolean {
  // Both sides are normalized, so that two spellings of the same favourite match. If normalizing
  // leaves nothing of the slug, the slug itself is looked for.
  const [canonical = slug] = normalizePromptCorvantaCharacterFavorites([slug]);
  return normalizePromptCorvantaCharacterFavorites(panelState.library.favoriteSlugs).includes(canonical);
}

/** For each tab that shows favourites: reads them again whenever the panel has been opened, and not with every tab. */
export function readFavoritesOfVisit(studio: ImageStudio): void {
  const visit = studio.page.studios.visits();
  // A failed load isn't repeated within the same visit, since its status is "unavailable" and no
  // longer "idle".
  if (studio.favoritesStatus !== "idle" && visit === studio.favoritesVisit) return;
  studio.favoritesVisit = visit;
  void refreshPromptCorvantaFavorites(studio);
}

export async function refreshPromptCorvantaFavorites(studio: ImageStudio): Promise<void> {
  const { loadFavorites } = studio.options;
  if (!loadFavorites) return;
  studio.favoritesStatus = "loading";
  // The list is emptied while loading. A toggle in that time would start from this empty list, but
  // the save refuses it because the status isn't "ready", so the account's list isn't overwritten.
  updateLibrary(studio, { favoriteSlugs: [] });
  await askAccount(studio, loadFavorites, t("unavailable"));
}

/**
 * Sends the whole new list, not the one change. That is why a second save is refused while one is
 * under way: it would be built from a list without the first change.
 */
export async function savePromptCorvantaAccountFavorite(studio: ImageStudio, next: string[]): Promise<void> {
  const { saveFavorites } = studio.options;
  if (!saveFavorites || studio.favoritesStatus !== "ready" || studio.favoritesSaving) {
    notifyPromptCorvanta(studio, t("busy"));
    return;
  }
  studio.favoritesSaving = true;
  await askAccount(studio, () => saveFavorites(next), t("unsaved"));
}

/** The list on screen is always one that the account has answered with. */
async function askAccount(studio: ImageStudio, ask: () => Promise<string[]>, failure: string): Promise<void> {
  // The number marks this request as the newest. If a later one starts before the answer comes,
  // the check after the await drops this answer, and the later one sets the status and clears the
  // saving flag.
  const sequence = ++studio.favoritesLoadSequence;
  studio.render(false);
  // A rejection becomes undefined, which is distinct from an empty list: an account without
  // favourites is "ready", a failure is "unavailable" and blocks saving until a reload succeeds.
  const slugs = await ask().catch(() => undefined);
  if (sequence !== studio.favoritesLoadSequence) return;
  studio.favoritesSaving = false;
  studio.favoritesStatus = slugs ? "ready" : "unavailable";
  updateLibrary(studio, { favoriteSlugs: [...(slugs ?? [])] });
  if (!slugs) notifyPromptCorvanta(studio, failure);
  studio.render(false);
}

export async function togglePromptCorvantaFavorite(studio: ImageStudio, slug: string): Promise<void> {
  const current = readPromptCorvantaFavorites(studio);
  const next = toggled(current, slug);
  if (studio.options.loadFavorites) return savePromptCorvantaAccountFavorite(studio, next);
  // Written before the panel state changes, so that a heart doesn't fill for a favourite that
  // wasn't stored.
  if (!writeStoredJson(PROMPT_CORVANTA_FAVORITES_KEY, next)) {
    notifyPromptCorvanta(studio, t("unsaved.local"));
    return;
  }
  updateLibrary(studio, { favoriteSlugs: next });
  studio.render(false);
  // The card that had the focus is gone.
  if (studio.panelState.library.favoritesOnly && next.length < current.length)
    studio.elements.libraryView.querySelector<HTMLElement>("#prompt-library-tab-favorites")?.focus();
}

/**
 * Returns a new list and leaves the given one alone, which the comparison of lengths in the caller
 * relies on. Characters go by their id, through their own toggle; other slugs are removed or added
 * at the end.
 */
function toggled(slugs: readonly string[], slug: string): string[] {
  const character = characterFromFavorite(slug);
  if (character) return togglePromptCorvantaCharacterFavorite(slugs, character.id);
  return slugs.includes(slug) ? slugs.filter((other) => other !== slug) : [...slugs, slug];
}
