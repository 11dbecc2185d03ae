import type {
  ImageToUiDocument,
  ImageToUiDocumentSummary,
  ImageToUiInput,
} from "../../shared/image-to-ui/documents.ts";
import type { ImageToUiLiveStatus } from "../../shared/image-to-ui/jobs.ts";
import type {
  ImageToUiCapabilities,
  ImageToUiCapture,
  ImageToUiGeneratedAsset,
  ImageToUiGenerateRequest,
  ImageToUiProposal,
  ImageToUiProposalRequest,
  ImageToUiResult,
  ImageToUiRevisionRef,
  ImageToUiSaveRequest,
  ImageToUiTokenEstimate,
  ImageToUiUpload,
  ImageToUiZipExport,
} from "../../shared/image-to-ui/operations.ts";
import { push, request, signal } from "../members.ts";

export const IMAGE_TO_UI_CHANNELS = {
  installRuntime: "plugin:image-to-ui:install-runtime",
  proposeRevision: "plugin:image-to-ui:propose-revision",
  exportZip: "plugin:image-to-ui:export-zip",
  captureRevision: "plugin:image-to-ui:capture-revision",
  generateAsset: "plugin:image-to-ui:generate-asset",
  latestAsset: "plugin:image-to-ui:latest-asset",
  capabilities: "plugin:image-to-ui:capabilities",
  list: "plugin:image-to-ui:list",
  read: "plugin:image-to-ui:read",
  importHtml: "plugin:image-to-ui:import-html",
  saveRevision: "plugin:image-to-ui:save-revision",
  exportHtml: "plugin:image-to-ui:export-html",
  uploadInputs: "plugin:image-to-ui:upload-inputs",
  readInputs: "plugin:image-to-ui:read-inputs",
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
  tokenEstimate?: ImageToUiTokenEstimate;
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

function operation<Args extends unknown[], Value>(name: keyof typeof IMAGE_TO_UI_CHANNELS) {
  return request<Args, ImageToUiResult<Value>>(IMAGE_TO_UI_CHANNELS[name]);
}

type Revision = [revision: ImageToUiRevisionRef];

export const imageToUiRequests = {
  installRuntime: operation<[request?: { target?: "core" | "video" }], ImageToUiCapabilities>("installRuntime"),
  proposeRevision: operation<[request: ImageToUiProposalRequest], ImageToUiProposal>("proposeRevision"),
  /** Null if the user chose no file. */
  exportZip: operation<Revision, ImageToUiZipExport | null>("exportZip"),
  captureRevision: operation<Revision, ImageToUiCapture>("captureRevision"),
  generateAsset: operation<[request: { prompt: string; jobId?: string }], ImageToUiGeneratedAsset>("generateAsset"),
  /** Waits for one that is being made. Null if there has been none. */
  latestAsset: operation<[], ImageToUiGeneratedAsset | null>("latestAsset"),
  capabilities: operation<[], ImageToUiCapabilities>("capabilities"),
  list: operation<[], ImageToUiDocumentSummary[]>("list"),
  read: operation<[request: { documentId: string }], ImageToUiDocument>("read"),
  /** Null if the user chose no file. */
  importHtml: operation<[], ImageToUiDocument | null>("importHtml"),
  saveRevision: operation<[request: ImageToUiSaveRequest], ImageToUiDocument>("saveRevision"),
  /** Null if the user chose no file. */
  exportHtml: operation<Revision, { path: string } | null>("exportHtml"),
  /** Takes the place of what was uploaded before. */
  uploadInputs: operation<[request: { files: ImageToUiUpload[] }], ImageToUiInput[]>("uploadInputs"),
  /** Uploaded pictures, for a form that is filled in again. */
  readInputs: operation<[request: { inputIds: string[] }], { input: ImageToUiInput; data: string }[]>("readInputs"),
  configureConnection: operation<[], ImageToUiCapabilities | null>("configureConnection"),
  generate: operation<[request: ImageToUiGenerateRequest], ImageToUiDocument>("generate"),
  /** Without an id, of the job that runs or else ran last. */
  generationStatus: operation<[request?: { jobId?: string }], ImageToUiLiveStatus | null>("generationStatus"),
  cancelGeneration: operation<[request: { jobId: string }], boolean>("cancelGeneration"),
  openPreview: operation<Revision, boolean>("openPreview"),
};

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
