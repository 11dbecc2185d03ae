// A favourite character counts under the slug of its canonical character, whichever duplicate it was stored for.
import { canonicalPromptCorvantaCharacter, characterFromFavorite } from "./character-catalogue.ts";

/** Library cases are kept as they are. */
export function normalizePromptCorvantaCharacterFavorites(slugs: readonly string[]): string[] {
  const canonical = slugs.map((slug) => {
    const character = characterFromFavorite(slug);
    return (character && canonicalPromptCorvantaCharacter(character.id)?.slug) ?? slug;
  });
  return [...new Set(canonical)];
}

export function togglePromptCorvantaCharacterFavorite(slugs: readonly string[], id: string): string[] {
  const slug = canonicalPromptCorvantaCharacter(id)?.slug;
  if (slug === undefined) return [...slugs];
  const favorites = normalizePromptCorvantaCharacterFavorites(slugs);
  return favorites.includes(slug) ? favorites.filter((other) => other !== slug) : [...favorites, slug];
}
