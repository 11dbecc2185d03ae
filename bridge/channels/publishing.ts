import type {
  CloudflareConfig,
  CloudflareConnectorSnapshot,
  CloudflareSaveRequest,
  WorkersAiTestResult,
} from "../../shared/publishing/cloudflare.ts";
import { plannedRequests, request } from "../members.ts";

const planned = plannedRequests("publishing", [
  "cfDeployPages",
  "cfListR2Buckets",
  "cfPickR2Uploads",
  "cfUploadR2",
  "pickCloudflarePagesProjectFolder",
  "pickCloudflarePagesBuiltDirectory",
]);

export const publishingMembers = {
  ...planned,
  cfAuthorize: request<[], CloudflareConfig>("publishing:cf-authorize"),
  cfCheckStatus: request<[], CloudflareConfig>("publishing:cf-check-status"),
};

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
