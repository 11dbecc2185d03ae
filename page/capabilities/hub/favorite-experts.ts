/*
 * Keeps the ids of the favorite experts as one stored text, joined on saving and split on loading.
 */
import { readStoredValue, writeStoredValue } from "../../controls/stored-value.ts";

const key = "corvanta.favorite-experts";

/** One id a line. */
export const loadFavoriteExperts = (): string[] => readStoredValue(key)?.split("\n").filter(Boolean) ?? [];

export const saveFavoriteExperts = (ids: readonly string[]): boolean => writeStoredValue(key, ids.join("\n"));
