// What the page knows of the Cloudflare account. No record here holds a token.

export const DEFAULT_EMBEDDING_MODEL = "@cf/baai/bge-m3";

/** The only `message` of a connector snapshot that the page shows. */
export const REVOKE_UNCONFIRMED = "Cloudflare remote revoke was not confirmed.";

/** The host's refusal of every connector request while the settings name no OAuth client. */
export const CONNECTOR_UNAVAILABLE = "Cloudflare connector is unavailable.";

export type CloudflareCapabilityState = "unknown" | "available" | "needs-permission" | "unavailable";

interface PublishingNames {
  d1DatabaseName: string | null;
  r2BucketName: string | null;
  projectName: string | null;
}

export interface CloudflareConfig extends PublishingNames {
  authStatus: "authorized" | "unauthorized" | "unknown";
  accountLabel: string | null;
  accountId: string | null;
  lastCheckedAt: string | null;
  workersAccountId: string | null;
  workersAiApiToken: null;
  workersAiEmbeddingModel: string;
  workersAiCredentialConfigured: boolean;
  workersAiLastTestAt: string | null;
  workersAiVectorDimension: number | null;
  /** Present when the account is connected through the browser authorization. */
  workersAiOAuthStatus?: CloudflareCapabilityState;
}

export interface WorkersAiSettings {
  workersAccountId: string;
  workersAiApiToken: string;
  workersAiEmbeddingModel: string;
}

/** Every save replaces all three names. An absent setting is kept, a blank one is removed. */
export type CloudflareSaveRequest = PublishingNames & { [Name in keyof WorkersAiSettings]?: string | null };

export interface WorkersAiTestResult {
  ok: boolean;
  model: string;
  vectorDimension: number | null;
  message: string;
  testedAt: string;
}

export interface CloudflareAccount {
  id: string;
  name: string;
}

export interface CloudflareConnectorSnapshot {
  phase: "disconnected" | "authorizing" | "select-account" | "connected" | "error";
  account: CloudflareAccount | null;
  accounts: CloudflareAccount[];
  capabilities: Record<"pages" | "r2" | "workersAi", { state: CloudflareCapabilityState }>;
  checkedAt: string | null;
  message?: string | undefined;
}

export const createDefaultCloudflareConfig = (): CloudflareConfig => ({
  authStatus: "unknown",
  accountLabel: null,
  accountId: null,
  lastCheckedAt: null,
  d1DatabaseName: null,
  r2BucketName: null,
  projectName: null,
  workersAccountId: null,
  workersAiApiToken: null,
  workersAiEmbeddingModel: DEFAULT_EMBEDDING_MODEL,
  workersAiCredentialConfigured: false,
  workersAiLastTestAt: null,
  workersAiVectorDimension: null,
});

export const disconnectedCloudflare = (): CloudflareConnectorSnapshot => ({
  phase: "disconnected",
  account: null,
  accounts: [],
  capabilities: { pages: { state: "unknown" }, r2: { state: "unknown" }, workersAi: { state: "unknown" } },
  checkedAt: null,
});

export function isWorkersAiConnected(config: CloudflareConfig): boolean {
  return config.workersAiOAuthStatus === "available" || hasWorkersAiCredential(config);
}

/** Where there is a browser authorization, transcription uses it alone, and not the knowledge base's token. */
export function isTranscriptionConnected(config: CloudflareConfig): boolean {
  const { workersAiOAuthStatus: status } = config;
  return status === undefined ? hasWorkersAiCredential(config) : status === "available";
}

/** True once an embedding was tested with the present credential. Implies `isWorkersAiConnected`. */
export function isWikiEmbeddingConnected(config: CloudflareConfig): boolean {
  const dimension = config.workersAiVectorDimension ?? 0;
  const isTested = Boolean(config.workersAiLastTestAt) && Number.isInteger(dimension) && dimension > 0;
  return hasWorkersAiCredential(config) && isTested;
}

function hasWorkersAiCredential({ workersAiCredentialConfigured, workersAccountId }: CloudflareConfig): boolean {
  return workersAiCredentialConfigured && Boolean(workersAccountId?.trim());
}
