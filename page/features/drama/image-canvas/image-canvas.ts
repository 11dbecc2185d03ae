import type { DramaProjectDocument, DramaReferenceRole } from "../../../../shared/drama/project-records.ts";
import type { MediaBillingPort } from "../../prompt-studio/billing/media-billing.ts";
import type { AssetImages } from "../asset-image.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import type { DramaInspirationTarget } from "../studio/screens.ts";

export type ImageCanvasApi = Pick<
  DramaHostCalls,
  | "savePromptCorvantaDramaCanvas"
  | "listPromptCorvantaDramaProjects"
  | "getPromptCorvantaDramaVersion"
  | "generatePromptCorvantaDramaCanvasNode"
  | "cancelPromptCorvantaDramaCanvasNode"
>;

/** What a finished image can do in a shot. */
export type ImageUse = Exclude<DramaReferenceRole, "reference_video">;

export interface ShotTarget {
  episodeId: string;
  shotId: string;
}

export interface DramaImageCanvasOptions {
  /** The overlay is added to it. */
  container: HTMLElement;
  project: DramaProjectDocument;
  api: ImageCanvasApi;
  images: AssetImages;
  /** Of images. */
  billing: MediaBillingPort;
  /** The shot that the canvas was opened for. */
  target?: ShotTarget | undefined;
  /** Resolves to a prompt, or to null if the user picked none. */
  onChooseInspiration?(request: DramaInspirationTarget): Promise<string | null>;
  returnLabel: string;
  /** Receives every project that the host returns. */
  onProject(project: DramaProjectDocument): void;
  /** Binds an image to the target shot and saves the shot. */
  onUseImage?(assetRevisionId: string, use: ImageUse): Promise<void>;
  /** The user goes on to the creative overview. */
  onSettlement(project: DramaProjectDocument): void;
  onClose(): void;
}

/** Shows a project's image canvas. The returned function removes it without calling anything. */
export function openDramaImageCanvas(_options: DramaImageCanvasOptions): () => void {
  throw new Error("The image canvas isn't built yet");
}
