/*
 * Reads and changes the Cloudflare configuration that the host holds. What the user saves and what
 * the connector reports take separate ways: a save may change the token and persists at once,
 * while a snapshot is merged in and persisted later, if it differs. Each way answers with the
 * configuration as the host then has it.
 */
import { isDeepStrictEqual } from "node:util";
import type {
  CloudflareConfig,
  CloudflareConnectorSnapshot,
  CloudflareSaveRequest,
} from "../../../../shared/publishing/cloudflare.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { applyCloudflareConfigSave, type CloudflareRecord, nullableText, untested } from "./config-record.ts";

export function getCloudflareConfig(host: CorvantaBackendHost): CloudflareConfig {
  // The page learns whether there is a token, not the token itself.
  return { ...host.cloudflareConfig, workersAiCredentialConfigured: host.manualCloudflareToken !== null };
}

/**
 * Every read of the configuration copies a snapshot, so the state is written only when the record has changed. It follows
 * soon, and not at once: a disk that takes nothing must not refuse a read.
 */
export function updateCloudflareConfig(
  host: CorvantaBackendHost,
  changes: Partial<CloudflareRecord>,
): CloudflareConfig {
  const next = { ...host.cloudflareConfig, ...changes };
  // Compared by content, since `next` is a new object each time.
  if (!isDeepStrictEqual(next, host.cloudflareConfig)) {
    host.cloudflareConfig = next;
    host.schedulePersist();
  }
  return host.getCloudflareConfig();
}

export function saveCloudflareConfig(host: CorvantaBackendHost, request: CloudflareSaveRequest): CloudflareConfig {
  const earlierToken = host.manualCloudflareToken;
  // Undefined leaves the token alone; an empty or blank one becomes null and so removes it.
  if (request.workersAiApiToken !== undefined) {
    const token = nullableText(request.workersAiApiToken);
    // Stored before it is put in use: if the write throws, the earlier token stays in force and
    // the settings are not changed.
    host.cloudflareManualTokenStore?.write(token);
    host.manualCloudflareToken = token;
  }
  const next = applyCloudflareConfigSave(host.cloudflareConfig, request);
  // A changed token discards the last test even when the account and the model are the same.
  host.cloudflareConfig = host.manualCloudflareToken === earlierToken ? next : { ...next, ...untested };
  // Must follow the assignment, so that the route is applied with the new settings in place.
  host.applyCloudflareWorkersAiEmbeddingRoute();
  host.persist();
  return host.getCloudflareConfig();
}

export function applyCloudflareConnectorSnapshot(
  host: CorvantaBackendHost,
  { phase, account, checkedAt, capabilities }: CloudflareConnectorSnapshot,
): CloudflareConfig {
  // An error says nothing about the permission, so it gives "unknown". Any other phase than
  // "connected", such as "authorizing", counts as "unauthorized".
  return host.updateCloudflareConfig({
    authStatus: phase === "connected" ? "authorized" : phase === "error" ? "unknown" : "unauthorized",
    accountId: account?.id ?? null,
    accountLabel: account?.name ?? null,
    lastCheckedAt: checkedAt,
    workersAiOAuthStatus: capabilities.workersAi.state,
  });
}
