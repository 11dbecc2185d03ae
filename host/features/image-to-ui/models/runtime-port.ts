import type { VelmoraCatalogEntry } from "../../../../shared/account/model-catalog.ts";
import type { ImageToUiRuntimePreparation } from "../../../../shared/image-to-ui/operations.ts";

export interface ImageToUiRuntimePaths {
  /** Folder of the installed component. */
  runtimePath?: string;
  pythonPath: string;
  workerPath: string;
  ffmpegPath?: string;
  ffprobePath?: string;
}

export interface ImageToUiRuntimeReadiness {
  /** The interpreter and the engine passed their check. */
  available: boolean;
  /** Recordings can be read too. */
  video: boolean;
}

/** What the models and the jobs ask of the runtime's preparation. */
export interface ImageToUiRuntimeState {
  /** Prepares it in the foreground, after the user's consent. */
  install(target?: "core" | "video"): Promise<true>;
  /** Looks once whether it is ready; never downloads. */
  prepareStartup(): Promise<void>;
  /** While a preparation runs, what was known before it. */
  readiness(): Promise<ImageToUiRuntimeReadiness>;
  /** Undefined while no runtime is installed. */
  readonly paths: ImageToUiRuntimePaths | undefined;
  /** As it is published to the page; "queued" as soon as one has begun. */
  readonly preparation: ImageToUiRuntimePreparation | undefined;
  readonly hasComponent: boolean;
  /** A video runtime can be installed, and its size is known. */
  readonly canInstallVideo: boolean;
}

/** The account as the generator sees it. */
export interface ImageToUiAccountSnapshot {
  connected: boolean;
  siteId: string;
  catalogSource: "remote" | "cache" | "none";
  models: (VelmoraCatalogEntry & { label: string })[];
}

export interface ImageToUiCredential {
  apiKey: string;
  siteId: string;
}

export interface ImageToUiAccount {
  snapshot(): Promise<ImageToUiAccountSnapshot>;
  refreshModels(): Promise<ImageToUiAccountSnapshot>;
  readSecret(): Promise<string | null>;
  readCredential(): Promise<ImageToUiCredential | null>;
}
