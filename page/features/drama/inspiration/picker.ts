import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { PromptLibraryCase } from "../../../../shared/media/library.ts";

/** The shot, or the node of the image canvas, whose description the user wants to replace. */
export interface DramaInspirationTarget {
  projectId: string;
  episodeId?: string;
  shotId?: string;
  nodeId?: string;
  category: MediaKind;
  /** The name of the shot or node on the screen. */
  label: string;
}

export interface InspirationSearch {
  category: MediaKind;
  query: string;
  /** How many cases the picker shows. */
  limit: number;
}

export interface InspirationPage {
  /** No more than the limit. */
  cases: PromptLibraryCase[];
  /** Of all matches. */
  total: number;
}

export type LoadInspirations = (search: InspirationSearch) => Promise<InspirationPage>;

/** Lets the user choose a case of the prompt library. Resolves to its full prompt; to null if the user cancels. */
export async function openDramaInspirationPicker(
  _container: HTMLElement,
  _target: DramaInspirationTarget,
  _load: LoadInspirations,
): Promise<string | null> {
  throw new Error("The inspiration picker isn't built yet.");
}
