/*
 * Works out whether the user is authorized at Cloudflare and returns it as changes to the stored
 * record. Credentials from the connector decide without starting a program; only when they are
 * absent is "whoami" run and its text read. A check that couldn't be completed gives "unknown", so
 * it isn't taken for a missing login.
 */
import type { CloudflareRecord } from "../account/config-record.ts";
import { extractCloudflareAccount, showsAuthorizationFailure } from "./read-output.ts";
import { outputOf, WRANGLER_STATUS_TIMEOUT_MS } from "./run-command.ts";
import { runWranglerCommand } from "./run-wrangler.ts";
import type { Wrangler } from "./runtime.ts";

type Status = Pick<CloudflareRecord, "authStatus"> & Partial<CloudflareRecord>;

/**
 * The nulls belong to the changes and clear the account. A status without these members, as for a
 * missing wrangler, doesn't mention the account at all.
 */
export const unauthorized: Status = { authStatus: "unauthorized", accountId: null, accountLabel: null };
const unknown: Status = { ...unauthorized, authStatus: "unknown" };

/** Returns the members of the record that the check changes. Never rejects. */
export async function readWranglerStatus(wrangler: Wrangler | null): Promise<Status> {
  return { lastCheckedAt: new Date().toISOString(), ...(await statusOf(wrangler)) };
}

async function statusOf(wrangler: Wrangler | null): Promise<Status> {
  if (!wrangler) {
    console.error("[CF-auth] checkCloudflareStatus: wrangler runtime 未注入");
    return { authStatus: "unknown" };
  }
  if (wrangler.credentials === null) return unauthorized;
  if (wrangler.credentials) return { authStatus: "authorized", accountId: wrangler.credentials.accountId };
  // The handler returns nothing, so a rejected run arrives below as an undefined result.
  const result = await runWranglerCommand(wrangler, ["whoami"], { timeoutMs: WRANGLER_STATUS_TIMEOUT_MS }).catch(
    (error) => console.error(`[CF-auth] whoami did not run: ${error}`),
  );
  if (!result || result.code === null) return unknown;
  // Must come before the exit code, or a "whoami" that ends with 0 without a login would count as
  // authorized.
  if (showsAuthorizationFailure(outputOf(result))) return unauthorized;
  return result.code === 0 ? { authStatus: "authorized", ...extractCloudflareAccount(outputOf(result)) } : unknown;
}
