import { z } from "zod";
import { isNonBlank, isOneOf, isText, isTimestamp } from "../../../../shared/rules.ts";
import { nonEmptyText, timestamp } from "../../../../shared/schemas.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import { offlineError, policyError } from "../errors.ts";

/** The client asks for the user and for the application one after the other, up to 10 s each. */
const AUTH_STATUS_TIMEOUT_MS = 25_000;
const AUTHORIZATION_DOMAINS = ["calendar", "task", "docs"] as const;
export type AuthorizationDomain = (typeof AUTHORIZATION_DOMAINS)[number];

export const FeishuAuthorizationStatus = z.strictObject({
  /** The user's open id. */
  accountId: nonEmptyText,
  accountLabel: nonEmptyText,
  scopeLabels: z.array(z.string()),
  connectedAt: timestamp.nullable(),
});
export type FeishuAuthorizationStatus = z.infer<typeof FeishuAuthorizationStatus>;

/** What the client says of a user when it could not find out. */
const UNCHECKED = ["verify_failed", "error"];

/** Asks Feishu whose token the client holds. Returns null when it holds no user's, and fails when it can't tell. */
export async function readVerifiedStatus(runner: LarkCliCommandRunner): Promise<FeishuAuthorizationStatus | null> {
  const { identity, verified, identities } = await runner.run({
    command: "auth.status",
    args: { verify: true },
    timeoutMs: AUTH_STATUS_TIMEOUT_MS,
  });
  const { status, openId, userName, scope, grantedAt, refreshExpiresAt } = identities.user;
  if (isOneOf(UNCHECKED)(status) || (identity === "user" && !verified))
    throw offlineError("lark-auth-status-unverified");
  // The next command renews such a login.
  const isRenewable = status === "needs_refresh" && !(Date.parse(String(refreshExpiresAt)) < Date.now());
  if ((identity !== "user" && !isRenewable) || !openId) return null;
  return {
    accountId: openId,
    accountLabel: isNonBlank(userName) ? userName : openId,
    scopeLabels: [...new Set(isText(scope) ? scope.match(/\S+/g) : [])],
    connectedAt: isTimestamp(grantedAt) ? new Date(grantedAt).toISOString() : null,
  };
}

/** The same domains always give the same text, which is also what the client is sent. */
export function authorizationDomainKey(domains: readonly AuthorizationDomain[]): string {
  if (domains.length === 0 || domains.some((domain) => !AUTHORIZATION_DOMAINS.includes(domain)))
    throw policyError("lark-authorization-domain");
  return AUTHORIZATION_DOMAINS.filter((domain) => domains.includes(domain)).join(",");
}
