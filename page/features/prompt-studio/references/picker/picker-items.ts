/*
 * Turns characters and favourite pictures into one kind of item that the dialog can show, search
 * and hand back as a choice. The items are built anew from the source on each call, so they are
 * recognised by their key and not by identity. A search runs over finished items, and therefore
 * sees the texts in the user's language.
 */
import type { PromptCorvantaCharacter } from "../../../../../shared/media/characters/catalog.ts";
import { promptCorvantaCharacterThumbnailUrl } from "../../../../../shared/media/characters/catalog.ts";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { characterInUserLanguage } from "../../characters/character-catalogue.ts";
import { normalizePromptCorvantaCharacterFavorites } from "../../characters/character-favourites.ts";
import type { LibraryPicture } from "../../studio/image-studio.ts";
import { t } from "./texts.ts";

export type PickerTab = "characters" | "favorites";

export interface PickerSource {
  characters: readonly PromptCorvantaCharacter[];
  favoriteSlugs: readonly string[];
  imageCases: readonly PromptLibraryCase[];
}

export interface PickerItem {
  /**
   * The prefix, "character:" or "favorite-image:", keeps an id and a slug that happen to be equal
   * apart.
   */
  key: string;
  title: string;
  description: string;
  /** Empty if there is no picture to show. */
  imageUrl: string;
  selection: LibraryPicture;
}

/** The favourites are characters and pictures; favourite films are left out. */
export function pickerItems(tab: PickerTab, { characters, favoriteSlugs, imageCases }: PickerSource): PickerItem[] {
  if (tab === "characters") return characters.map(characterItem);
  const favorites = new Set(normalizePromptCorvantaCharacterFavorites(favoriteSlugs));
  // Characters come first, in the order of their list, then pictures in the order of imageCases;
  // the order of favoriteSlugs has no effect.
  return [
    ...characters.filter(({ slug }) => favorites.has(slug)).map(characterItem),
    ...imageCases.filter(({ slug, mediaType }) => mediaType === "image" && favorites.has(slug)).map(caseItem),
  ];
}

/**
 * The query is sought as one piece, without regard to case: " Ann " becomes "ann" and matches
 * "Joanna". A blank query becomes "", which every text includes, so that all items stay.
 */
export function matchPickerItems(items: readonly PickerItem[], query: string): PickerItem[] {
  const wanted = query.trim().toLocaleLowerCase();
  return items.filter(({ title, description }) => `${title} ${description}`.toLocaleLowerCase().includes(wanted));
}

function characterItem(character: PromptCorvantaCharacter): PickerItem {
  const { id, name, occupation, gender, nationality, appearance, bio } = characterInUserLanguage(character);
  return {
    key: `character:${id}`,
    title: name,
    description: [occupation, gender, nationality, appearance, bio].filter(Boolean).join(" · "),
    imageUrl: promptCorvantaCharacterThumbnailUrl(id),
    selection: { kind: "character", characterId: id },
  };
}

/**
 * An empty mediaUrl falls back to the poster, and a missing poster to "", which shows the line for
 * a missing preview.
 */
function caseItem({ slug, title, mediaUrl, posterUrl }: PromptLibraryCase): PickerItem {
  return {
    key: `favorite-image:${slug}`,
    title,
    description: t("favoriteImage"),
    imageUrl: mediaUrl || (posterUrl ?? ""),
    selection: { kind: "favorite-image", slug },
  };
}
