/*
 * Asks the gateway for status, usage and logs with one key and makes a snapshot of the answers.
 * Usage is the one answer it can't do without: a failure there ends in an unavailable snapshot
 * with a message. Without the status the amounts may be missing, and without the logs the
 * consumption is marked unavailable. The logs come last because they are priced with the ratio
 * that the balance yields.
 */
import { rootUrl, type VelmoraSiteId, velmoraSite } from "../../../shared/account/sites.ts";
import { emptyUsage, type VelmoraUsageSnapshot } from "../../../shared/account/usage.ts";
import { nowIso } from "../../core/clock.ts";
import { boundedJson, type GatewayRequestOptions, openGatewayRequest, USAGE_BYTES } from "../access/gateway-request.ts";
import { balanceData, parseBalance, parseUsageStatus } from "./balance.ts";
import { analyseLogs, parseLogs } from "./log-analysis.ts";

export interface VelmoraUsageOptions extends GatewayRequestOptions {
  now?: () => string;
  /** In place of the site's address. */
  baseUrl?: string;
}

/** Room for a thousand entries. */
const LOG_BYTES = 16 * 1024 * 1024;

/**
 * Other failing statuses get a general message.
 */
const refusals: Readonly<Record<number, string>> = {
  401: "Velmora rejected this API Key.",
  403: "This Velmora Key does not have permission to access usage for this site.",
};

/** Reads balance and consumption of a key. Whatever fails becomes a snapshot that says so. */
export function createVelmoraUsageClient(options: VelmoraUsageOptions = {}) {
  const { now = nowIso, baseUrl } = options;

  /** Null when the request fails to complete. A body that can't be read, or comes with a failure, is left out. */
  async function get(url: string, key: string, limit: number): Promise<{ status: number; body?: unknown } | null> {
    try {
      const { response, deadline } = await openGatewayRequest(url, key, options);
      const { status } = response;
      // An unreadable body keeps its status, so the caller can tell it from a failed connection.
      if (response.ok) return { status, body: await boundedJson(response, limit, deadline).catch(() => undefined) };
      // Gives up the body unread, so that it doesn't hold the connection.
      await response.body?.cancel();
      return { status };
    } catch {
      return null;
    }
  }

  return async (apiKey: string, siteId?: VelmoraSiteId): Promise<VelmoraUsageSnapshot> => {
    const base = baseUrl ? rootUrl(baseUrl) : velmoraSite(siteId).origin;
    const status = await get(`${base}/api/status`, apiKey, USAGE_BYTES);
    const usage = await get(`${base}/api/usage/token/`, apiKey, USAGE_BYTES);
    if (!usage) return unavailable("Velmora usage data could not be reached.", "remote", now());
    if (usage.status >= 300) {
      const message = refusals[usage.status] ?? "Velmora usage service is temporarily unavailable.";
      return unavailable(message, "remote", now());
    }
    const data = balanceData(usage.body);
    const known = data && parseBalance(data, parseUsageStatus(status?.body));
    if (!known) return unavailable("Velmora returned invalid usage data.", "remote", now());

    const { balance, quotaPerUnit } = known;
    const logs = await get(`${base}/api/log/token`, apiKey, LOG_BYTES);
    // Taken after the last answer and used for the window too, so both agree.
    const refreshedAt = now();
    // `totalTokens` is split off, as it goes into the snapshot just as a substitute for a count
    // missing from the balance.
    const { totalTokens, ...window } =
      parseLogs(logs?.body, quotaPerUnit, refreshedAt) ?? withoutLogs(quotaPerUnit, refreshedAt);
    return {
      status: "available",
      source: "remote",
      message: "Velmora usage data is available.",
      refreshedAt,
      ...balance,
      ...window,
      totalUsedTokens: balance.totalUsedTokens ?? totalTokens,
    };
  };
}

/**
 * Keeps the empty hours. The amount and the token count become null, as a 0 would read as measured
 * consumption.
 */
function withoutLogs(quotaPerUnit: number | null, now: string) {
  const empty = analyseLogs([], quotaPerUnit, now);
  return { ...empty, coverage: "unavailable" as const, consumedAmount: null, totalTokens: null };
}

export function unavailable(
  message: string,
  source: VelmoraUsageSnapshot["source"] = "remote",
  now = nowIso(),
): VelmoraUsageSnapshot {
  return emptyUsage(message, source, now);
}
