// The prompt library's cases, and the ready-made pictures that a studio takes as references.
import type { MediaKind } from "../account/media-models.ts";
import { PROMPT_LIBRARY_SCHEME } from "../system/schemes.ts";

export const PROMPT_LIBRARY_HOST = "prompt-library";
export const PROMPT_LIBRARY_INDEX_RESOURCE = "library.json";
export const PROMPT_LIBRARY_BASELINE_RESOURCE = "baseline.json";
export const PROMPT_LIBRARY_PREFIX = `${PROMPT_LIBRARY_SCHEME}://${PROMPT_LIBRARY_HOST}/` as const;
/** The pictures and films that ship with the offline library and the character catalog. */
export const LIBRARY_MEDIA_PREFIX = `${PROMPT_LIBRARY_SCHEME}://library-media/` as const;

type TranslatedText = "title" | "summary" | "categoryLabel" | "creator" | "source" | "promptFull" | "promptShard";

export interface PromptLibraryCase {
  slug: string;
  title: string;
  summary: string;
  category: MediaKind;
  categoryLabel: string;
  mediaType: MediaKind;
  mediaUrl: string;
  posterUrl: string | null;
  creator: string;
  source: string;
  sourceUrl: string;
  /** May be empty when `promptShard` names the document that holds it. */
  promptFull: string;
  promptShard?: string;
  costLabel: string;
  costBand: "low" | "medium" | "high";
  evidenceLevel: string;
  stabilityScore: number;
  sourceHeatScore: number | null;
  sourceInteractionCount: number | null;
  sourceLikeCount: number | null;
  sourcePublishedAt: string | null;
  recommendedModels: string[];
  tags: string[];
  taxonomy: { useCases: string[]; styles: string[]; subjects: string[] };
  searchText?: string;
  /** What replaces the Chinese texts while the window is English. Sources need not have it. */
  english?: Partial<Pick<PromptLibraryCase, TranslatedText>>;
}

export const isLibrarySlug = (value: unknown): value is string =>
  typeof value === "string" && /^[a-z0-9][a-z0-9_.-]{0,199}$/.test(value) && !/\.\.|\.$/.test(value);

/** The two hexadecimal digits that name the slug's part of the reference index: the low byte of its FNV-1a hash. */
export function promptCorvantaLibraryReferenceShard(slug: string): string {
  if (!isLibrarySlug(slug)) throw new Error("library_reference_slug_invalid");
  return (slugHash(slug) & 0xff).toString(16).padStart(2, "0");
}

/**
 * The three digits that name the public library's document with the full case. Forty cases on screen lie in nearly as
 * many documents, so these are small: 24 cases each in a library of 100,000.
 */
export const promptLibraryCardBucket = (slug: string): string => (slugHash(slug) & 0xfff).toString(16).padStart(3, "0");

/** FNV-1a. */
function slugHash(slug: string): number {
  let hash = 2166136261;
  for (let position = 0; position < slug.length; position++) {
    hash = Math.imul(hash ^ slug.charCodeAt(position), 16777619);
  }
  return hash;
}

/** A local JPEG below the size limit of a reference. */
export interface MaterializedReference {
  path: string;
  name: string;
  mimeType: "image/jpeg";
  sizeBytes: number;
}
export type CharacterReference = MaterializedReference & { characterId: string };
export type LibraryReference = MaterializedReference & { slug: string };
