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

/** What a person is asked before anything leaves the machine or a runtime is prepared. */
export interface ImageToUiConfirmation {
  requestId: string;
  operation: "generate" | "revise-prompt" | "prepare-runtime";
  [detail: string]: unknown;
}

const requests = Object.fromEntries(
  Object.entries(IMAGE_TO_UI_CHANNELS).map(([name, channel]) => [name, request(channel)]),
) as Record<keyof typeof IMAGE_TO_UI_CHANNELS, ReturnType<typeof request<unknown[], unknown>>>;

/** The members of the namespace `corvantaApi.imageToUi`. */
export const imageToUiMembers = {
  ...requests,
  resolveConfirmation: signal<[answer: { requestId: string; confirmed: boolean }]>(
    IMAGE_TO_UI_EVENTS.confirmationResponse,
  ),
  onConfirmationRequest: push<ImageToUiConfirmation>(IMAGE_TO_UI_EVENTS.confirmationRequest),
  onRuntimeConfirmationRequest: push<ImageToUiConfirmation>(IMAGE_TO_UI_EVENTS.runtimeConfirmationRequest),
};
