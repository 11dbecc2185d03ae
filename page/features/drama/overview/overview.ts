import type { DramaProjectDocument, DramaProjectTemplate } from "../../../../shared/drama/project-records.ts";
import type { AssetImages } from "../asset-image.ts";
import type { DramaHostCalls } from "../host-calls.ts";

export type SettlementApi = Pick<
  DramaHostCalls,
  | "savePromptCorvantaDramaSettlement"
  | "expandPromptCorvantaDramaSettlement"
  | "listPromptCorvantaDramaProjects"
  | "getPromptCorvantaDramaVersion"
>;

export interface DramaSettlementOptions {
  /** The overlay is added to it. */
  container: HTMLElement;
  project: DramaProjectDocument;
  api: SettlementApi;
  images: AssetImages;
  episodeId?: string | undefined;
  /** Receives every newer project that the overview learns of. */
  onProject(project: DramaProjectDocument): void;
  /** After saving: generates the episode's shots. Without it there is no such button. */
  onContinue?(project: DramaProjectDocument): void;
  /** After saving: leads to one shot. Without it the shots have no such button. */
  onEditShot?(project: DramaProjectDocument, shotId: string): void;
  onTemplate?(template: DramaProjectTemplate): void;
  /** The user has left the overview. */
  onClose?(): void;
}

/** Shows the creative overview of one episode. The returned function removes it without calling anything. */
export function openDramaSettlement(_options: DramaSettlementOptions): () => void {
  throw new Error("The creative overview isn't built yet");
}
