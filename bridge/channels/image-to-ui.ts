import { push, request, signal } from "../members.ts";

export const IMAGE_TO_UI_CHANNELS = {
  installRuntime: "plugin:image-to-ui:install-runtime",
  proposeRevision: "plugin:image-to-ui:propose-revision",
  exportZip: "plugin:image-to-ui:export-zip",
  captureRevision: "plugin:image-to-ui:capture-revision",
  generateAsset: "plugin:image-to-ui:generate-asset",
  capabilities: "plugin:image-to-ui:capabilities",
  list: "plugin:image-to-ui:list",
  read: "plugin:image-to-ui:read",
  importHtml: "plugin:image-to-ui:import-html",
  saveRevision: "plugin:image-to-ui:save-revision",
  exportHtml: "plugin:image-to-ui:export-html",
  uploadInputs: "plugin:image-to-ui:upload-inputs",
  configureConnection: "plugin:image-to-ui:configure-connection",
  generate: "plugin:image-to-ui:generate",
  generationStatus: "plugin:image-to-ui:generation-status",
  cancelGeneration: "plugin:image-to-ui:cancel-generation",
  openPreview: "plugin:image-to-ui:open-preview",
} as const;

export const IMAGE_TO_UI_EVENTS = {
  runtimeConfirmationRequest: "plugin:image-to-ui:runtime-confirmation-request",
  confirmationRequest: "plugin:image-to-ui:confirmation-request",
  confirmationResponse: "plugin:image-to-ui:confirmation-response",
} as const;

/** What a user reads before a generation that costs them. */
export interface ImageToUiGenerationQuestion {
  operation: "generate" | "revise-prompt";
  /** Names the connection that pays. */
  connectionLabel: string;
  stack: string;
  inputMode: "image" | "video" | "text";
  mediaCount: number;
  prompt: string;
  instruction?: string;
  variant?: "A" | "B";
  variantCount?: number;
  includesCurrentProject: boolean;
  /** The most pictures that may be made on the way. */
  assetBudget?: number;
  tokenEstimate?: { lower: number; upper: number; basis: "heuristic"; includesImageAssets: false };
}

/** What a user reads before the runtime, or its part for recordings, is downloaded. */
export interface ImageToUiRuntimeQuestion {
  target: "core" | "video";
  downloadBytes: number | null;
  /** Whether it may be prepared by itself from now on. */
  background: boolean;
}

export interface ImageToUiConfirmationResponse {
  requestId: string;
  confirmed: boolean;
}

export const imageToUiRequests = Object.fromEntries(
  Object.entries(IMAGE_TO_UI_CHANNELS).map(([name, channel]) => [name, request(channel)]),
) as Record<keyof typeof IMAGE_TO_UI_CHANNELS, ReturnType<typeof request<unknown[], unknown>>>;

export const imageToUiConfirmationMembers = {
  resolveConfirmation: signal<[response: ImageToUiConfirmationResponse]>(IMAGE_TO_UI_EVENTS.confirmationResponse),
  onConfirmationRequest: push<{ requestId: string } & ImageToUiGenerationQuestion>(
    IMAGE_TO_UI_EVENTS.confirmationRequest,
  ),
  onRuntimeConfirmationRequest: push<{ requestId: string; operation: "prepare-runtime" } & ImageToUiRuntimeQuestion>(
    IMAGE_TO_UI_EVENTS.runtimeConfirmationRequest,
  ),
};

/** The members of the namespace `corvantaApi.imageToUi`. */
export const imageToUiMembers = { ...imageToUiRequests, ...imageToUiConfirmationMembers };
