/*
 * Brings stored or requested Cloudflare settings into the shape of a complete record. Both reading
 * and saving pass through `mergeCloudflareConfig`, which checks field by field and falls back to
 * null or a default. Saving also decides whether the last Workers AI test still holds.
 */
import {
  type CloudflareConfig,
  type CloudflareSaveRequest,
  DEFAULT_EMBEDDING_MODEL,
} from "../../../../shared/publishing/cloudflare.ts";
import { isRecord } from "../../../../shared/rules.ts";

/** The settings and the last known status, as they are stored. Never holds a token. */
export type CloudflareRecord = Omit<CloudflareConfig, "workersAiCredentialConfigured">;

/**
 * Spread over a record when its account, model or token changes, because the last test and the
 * dimension it found belong to the earlier ones.
 */
export const untested = { workersAiLastTestAt: null, workersAiVectorDimension: null };

/**
 * Blank text becomes null, but other text is returned untrimmed: " a " keeps its spaces.
 */
export const nullableText = (value: unknown): string | null => (typeof value === "string" && value.trim()) || null;

/** A complete record from a partial, older or foreign one. */
export function mergeCloudflareConfig(persisted?: unknown): CloudflareRecord {
  // Anything that is no record counts as an empty one, so the result is then made of defaults
  // alone.
  const stored = isRecord(persisted) ? persisted : {};
  const { authStatus, workersAiVectorDimension: dimension } = stored;
  return {
    authStatus: authStatus === "authorized" || authStatus === "unauthorized" ? authStatus : "unknown",
    accountLabel: nullableText(stored.accountLabel),
    accountId: nullableText(stored.accountId),
    lastCheckedAt: nullableText(stored.lastCheckedAt),
    d1DatabaseName: nullableText(stored.d1DatabaseName),
    r2BucketName: nullableText(stored.r2BucketName),
    projectName: nullableText(stored.projectName),
    workersAccountId: nullableText(stored.workersAccountId),
    workersAiApiToken: null,
    workersAiEmbeddingModel: nullableText(stored.workersAiEmbeddingModel) ?? DEFAULT_EMBEDDING_MODEL,
    workersAiLastTestAt: nullableText(stored.workersAiLastTestAt),
    workersAiVectorDimension: typeof dimension === "number" && Number.isFinite(dimension) ? dimension : null,
  };
}

/**
 * The account and the model keep their present value when the request leaves them out. The
 * database, bucket and project names are taken as they come, so an undefined or blank one becomes
 * null.
 */
export function applyCloudflareConfigSave(current: CloudflareRecord, request: CloudflareSaveRequest): CloudflareRecord {
  const {
    d1DatabaseName,
    r2BucketName,
    projectName,
    workersAccountId = current.workersAccountId,
    workersAiEmbeddingModel = current.workersAiEmbeddingModel,
  } = request;
  const settings = { d1DatabaseName, r2BucketName, projectName, workersAccountId, workersAiEmbeddingModel };
  const next = mergeCloudflareConfig({ ...current, ...settings });
  // Compared after the merge, so a blank account in the request equals a stored null and doesn't
  // discard the test.
  const isSameRoute =
    next.workersAccountId === current.workersAccountId &&
    next.workersAiEmbeddingModel === current.workersAiEmbeddingModel;
  return isSameRoute ? next : { ...next, ...untested };
}
