// The user's favourites: slugs of library cases and of characters in one list, kept in the account of the media site. A
// studio without an account keeps them on this machine.
import { isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { canonicalPromptCorvantaCharacter, characterFromFavorite } from "../characters/character-catalogue.ts";
import {
  normalizePromptCorvantaCharacterFavorites,
  togglePromptCorvantaCharacterFavorite,
} from "../characters/character-favourites.ts";
import { type ImageStudio, notifyPromptCorvanta, updateLibrary } from "../studio/image-studio.ts";

const t = defineTexts({
  unavailable: {
    "zh-CN": "账号收藏暂不可用，请重新打开或刷新收藏。",
    "en-US": "Your favourites can't be read right now. Open the studio again or reload them.",
  },
  busy: {
    "zh-CN": "请等待账号收藏载入或保存完成后重试。",
    "en-US": "Your favourites are still being loaded or saved. Please try again in a moment.",
  },
  unsaved: {
    "zh-CN": "收藏未保存，请重新读取账号收藏后重试。",
    "en-US": "The favourite wasn't saved. Reload your favourites and try again.",
  },
  "unsaved.local": {
    "zh-CN": "收藏未保存，请重试。",
    "en-US": "The favourite wasn't saved. Please try again.",
  },
});

const PROMPT_CORVANTA_FAVORITES_KEY = "corvanta.library-favourites";

/** How far the account's list has been read and saved. */
export interface AccountFavorites {
  favoritesStatus: "idle" | "loading" | "ready" | "unavailable";
  favoritesSaving: boolean;
  /** Rises with every load and save, so that only the latest answer counts. */
  favoritesLoadSequence: number;
}

export const createAccountFavorites = (): AccountFavorites => ({
  favoritesStatus: "idle",
  favoritesSaving: false,
  favoritesLoadSequence: 0,
});

/** For a change of the account: drops whatever is under way. */
export function resetAccountFavorites({ favorites }: ImageStudio): void {
  favorites.favoritesLoadSequence++;
  favorites.favoritesStatus = "idle";
  favorites.favoritesSaving = false;
}

export function readPromptCorvantaFavorites({ options, panelState }: ImageStudio): string[] {
  if (options.loadFavorites) return [...panelState.library.favoriteSlugs];
  const stored = readStoredJson(PROMPT_CORVANTA_FAVORITES_KEY);
  return Array.isArray(stored) ? [...new Set(stored.filter(isText).filter((slug) => slug !== ""))] : [];
}

/** Whether the heart of a case or character is filled. */
export function isPromptCorvantaFavorite({ panelState }: ImageStudio, slug: string): boolean {
  return normalizePromptCorvantaCharacterFavorites(panelState.library.favoriteSlugs).includes(canonicalSlug(slug));
}

function canonicalSlug(slug: string): string {
  const character = characterFromFavorite(slug);
  return (character && canonicalPromptCorvantaCharacter(character.id)?.slug) ?? slug;
}

export async function refreshPromptCorvantaFavorites(studio: ImageStudio): Promise<void> {
  const { loadFavorites } = studio.options;
  if (!loadFavorites) return;
  studio.favorites.favoritesStatus = "loading";
  updateLibrary(studio, { favoriteSlugs: [] });
  await askAccount(studio, loadFavorites, t("unavailable"));
}

export async function savePromptCorvantaAccountFavorite(studio: ImageStudio, next: string[]): Promise<void> {
  const { options, favorites } = studio;
  const { saveFavorites } = options;
  if (!saveFavorites || favorites.favoritesStatus !== "ready" || favorites.favoritesSaving) {
    notifyPromptCorvanta(studio, t("busy"));
    return;
  }
  favorites.favoritesSaving = true;
  await askAccount(studio, () => saveFavorites(next), t("unsaved"));
}

/** The list on screen is always one that the account has answered with. */
async function askAccount(studio: ImageStudio, ask: () => Promise<string[]>, failure: string): Promise<void> {
  const { favorites } = studio;
  const sequence = ++favorites.favoritesLoadSequence;
  studio.render(false);
  const slugs = await ask().catch(() => undefined);
  if (sequence !== favorites.favoritesLoadSequence) return;
  favorites.favoritesSaving = false;
  favorites.favoritesStatus = slugs ? "ready" : "unavailable";
  updateLibrary(studio, { favoriteSlugs: [...(slugs ?? [])] });
  if (!slugs) notifyPromptCorvanta(studio, failure);
  studio.render(false);
}

export async function togglePromptCorvantaFavorite(studio: ImageStudio, slug: string): Promise<void> {
  const current = readPromptCorvantaFavorites(studio);
  const next = toggled(current, slug);
  if (studio.options.loadFavorites) return savePromptCorvantaAccountFavorite(studio, next);
  if (!writeStoredJson(PROMPT_CORVANTA_FAVORITES_KEY, next)) {
    notifyPromptCorvanta(studio, t("unsaved.local"));
    return;
  }
  updateLibrary(studio, { favoriteSlugs: next });
  studio.render(false);
  // The card that had the focus is gone.
  if (studio.panelState.library.favoritesOnly && next.length < current.length)
    studio.elements.libraryView.querySelector<HTMLElement>("[data-prompt-favorites-filter]")?.focus();
}

function toggled(slugs: readonly string[], slug: string): string[] {
  const character = characterFromFavorite(slug);
  if (character) return togglePromptCorvantaCharacterFavorite(slugs, character.id);
  return slugs.includes(slug) ? slugs.filter((other) => other !== slug) : [...slugs, slug];
}
