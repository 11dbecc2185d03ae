/*
 * Declares the typed requests through which the page publishes to Cloudflare: Pages deploys, R2
 * uploads and the account they need. Deploying, uploading and picking files report progress before
 * they answer, while separate state requests tell how a run stands without repeating what was
 * asked. Unfinished runs can be listed, then taken down or forgotten by id.
 */
import type {
  CloudflareConfig,
  CloudflareConnectorSnapshot,
  CloudflareSaveRequest,
  WorkersAiTestResult,
} from "../../shared/publishing/cloudflare.ts";
import type { CloudflarePublishSource } from "../../shared/publishing/publish-source.ts";
import type {
  LastRuns,
  PagesDeployAnswer,
  PagesDeployProgress,
  PagesDeployRequest,
  PublishingRun,
  R2UploadProgress,
  R2UploadRequest,
  R2UploadResponse,
  R2Withheld,
  RunState,
  SourcePreview,
  TakeDownAnswer,
  UnfinishedRun,
} from "../../shared/publishing/runs.ts";
import { push, request, requestWithProgress } from "../members.ts";

/**
 * The three types of requestWithProgress are the request, the progress and the final answer:
 * cfPickR2Uploads is given "files" or "folder", reports R2Withheld on the way and ends with a
 * string[]. The two state requests can answer undefined, and the list of published addresses can
 * hold null, so callers must check before reading either.
 */
export const publishingMembers = {
  cfAuthorize: request<[], CloudflareConfig>("publishing:cf-authorize"),
  cfCheckStatus: request<[], CloudflareConfig>("publishing:cf-check-status"),
  cfPreviewSource: request<[source: CloudflarePublishSource], SourcePreview>("publishing:cf-preview-source"),
  /** Of the files of the conversation's cards. */
  cfFindPublishedAddresses: request<[paths: string[]], (string | null)[]>("publishing:cf-find-published-addresses"),
  cfDeployPages: requestWithProgress<PagesDeployRequest, PagesDeployProgress, PagesDeployAnswer>(
    "publishing:cf-deploy-pages",
  ),
  cfUploadR2: requestWithProgress<R2UploadRequest, R2UploadProgress, R2UploadResponse>("publishing:cf-upload-r2"),
  cfLastRuns: request<[], LastRuns>("publishing:cf-last-runs"),
  /** Asked again and again, so without the request, which can name thousands of files. */
  cfDeployState: request<[], RunState<PagesDeployProgress, PagesDeployAnswer> | undefined>(
    "publishing:cf-deploy-state",
  ),
  cfUploadState: request<[], RunState<R2UploadProgress, R2UploadResponse> | undefined>("publishing:cf-upload-state"),
  cfStopPublishing: request<[run: PublishingRun], void>("publishing:cf-stop-publishing"),
  cfListUnfinished: request<[], UnfinishedRun[]>("publishing:cf-list-unfinished"),
  /** Removes the project of an unfinished deploy from Cloudflare. */
  cfTakeDown: request<[id: string], TakeDownAnswer>("publishing:cf-take-down"),
  cfForgetUnfinished: request<[id: string], void>("publishing:cf-forget-unfinished"),
  cfListR2Buckets: request<[], { buckets: string[] }>("publishing:cf-list-r2-buckets"),
  /** Tells on the way what stays behind of a folder. */
  cfPickR2Uploads: requestWithProgress<"files" | "folder", R2Withheld, string[]>("publishing:cf-pick-r2-uploads"),
  pickCloudflarePagesProjectFolder: request<[], string | null>("publishing:pick-cloudflare-pages-project-folder"),
  pickCloudflarePagesBuiltDirectory: request<[], string | null>("publishing:pick-cloudflare-pages-built-directory"),
  /** True while a checkout installs wrangler. */
  onCfRuntimeInstalling: push<boolean>("publishing:cf-runtime-installing"),
};

/**
 * These share the "publishing:" prefix with the members above, so a channel name must be new to
 * both objects. The connector requests all answer with a whole snapshot, which can replace the one
 * the page holds. cfConnectorCancel is a request of its own because cfConnectorConnect stays
 * pending during the authorization.
 */
export const cloudflareAccountMembers = {
  cfGetConfig: request<[], CloudflareConfig>("publishing:cf-get-config"),
  cfSaveConfig: request<[request: CloudflareSaveRequest], CloudflareConfig>("publishing:cf-save-config"),
  cfTestWorkersAi: request<[], WorkersAiTestResult>("publishing:cf-test-workers-ai"),
  cfConnectorGetState: request<[], CloudflareConnectorSnapshot>("publishing:cf-connector-get-state"),
  /** Resolves only when the authorization in the browser has ended. */
  cfConnectorConnect: request<[], CloudflareConnectorSnapshot>("publishing:cf-connector-connect"),
  cfConnectorCheck: request<[], CloudflareConnectorSnapshot>("publishing:cf-connector-check"),
  cfConnectorCancel: request<[], CloudflareConnectorSnapshot>("publishing:cf-connector-cancel"),
  cfConnectorDisconnect: request<[], CloudflareConnectorSnapshot>("publishing:cf-connector-disconnect"),
  cfConnectorSelectAccount: request<[accountId: string], CloudflareConnectorSnapshot>(
    "publishing:cf-connector-select-account",
  ),
};
