/*
 * Opens and closes a case by writing its slug, or null, into the library's state and asking the
 * studio to draw.
 */
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { type ImageStudio, updateLibrary } from "../../studio/image-studio.ts";
import { cleanupPromptCorvantaExploreMedia } from "./card-media.ts";

export function openPromptCorvantaExploreCase(studio: ImageStudio, { slug }: PromptLibraryCase): void {
  // The same clean-up that a card runs when the pointer leaves it.
  cleanupPromptCorvantaExploreMedia();
  updateLibrary(studio, { expandedSlug: slug });
  studio.render(false);
}

export function closePromptCorvantaExploreDialog(studio: ImageStudio): void {
  updateLibrary(studio, { expandedSlug: null });
  studio.render(false);
}
