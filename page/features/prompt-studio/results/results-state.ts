import type { DramaAsset } from "../studio/drama-studio.ts";
import type { ImageResultItem } from "../tasks/image-task.ts";
import type { SaveAttempt } from "./save-copy.ts";

/** What the image studio keeps of its results beside the panel's state. */
export interface ImageResultsState {
  /** The line above the generate button. */
  status: { content: unknown; tone: "neutral" | "warning" };
  /** While the user has models, prices and balance read again. */
  isReadingBilling: boolean;
  /** While prices are read for an order. */
  isReadingPrices: boolean;
  /** When each batch of this visit was ordered, in milliseconds of the clock. */
  batchStarts: Map<string, number>;
  /** What came of the batches that ended while the account changed. */
  endedBatches: Map<string, ImageResultItem[]>;
  /** Where the user's last copy of a picture lies, by the picture's path. */
  promptCorvantaSavedPaths: Map<string, string>;
  /** By path. */
  saveAttempts: Map<string, SaveAttempt>;
  /** The paid pictures that are being fetched, by id. */
  fetchedPictures: Set<string>;
  /** The pictures that the drama libraries hold; undefined until they have been read. */
  dramaAssets: DramaAsset[] | undefined;
  /** The pictures on their way into one, by path. */
  ingestedPaths: Set<string>;
}

export const createImageResultsState = (): ImageResultsState => ({
  status: { content: "", tone: "neutral" },
  isReadingBilling: false,
  isReadingPrices: false,
  batchStarts: new Map(),
  endedBatches: new Map(),
  promptCorvantaSavedPaths: new Map(),
  saveAttempts: new Map(),
  fetchedPictures: new Set(),
  dramaAssets: undefined,
  ingestedPaths: new Set(),
});
