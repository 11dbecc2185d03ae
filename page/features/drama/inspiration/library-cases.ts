import { DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE } from "../../prompt-studio/library/model/filters.ts";
import type { StudioServices } from "../../prompt-studio/studio-page.ts";
import type { InspirationPage, InspirationSearch } from "./picker.ts";

/** Searches the prompt library of the studios, which may hold far more cases than the page could keep. */
export async function searchPromptLibrary(
  studios: Pick<StudioServices, "load">,
  { category, query, limit }: InspirationSearch,
): Promise<InspirationPage> {
  const { studio } = await studios.load("image");
  const { visibleItems, totalFiltered } = await studio.library.source.query({
    ...DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
    media: category,
    query,
    sort: "hot",
    visibleLimit: limit,
  });
  return { cases: visibleItems, total: totalFiltered };
}
