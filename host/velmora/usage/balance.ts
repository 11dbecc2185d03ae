/*
 * Turns the gateway's status and usage answers into one balance. balanceData flattens the usage
 * answer, parseUsageStatus reads the ratio and the currency, and parseBalance combines the two.
 * Quotas are settled first, then the ratio, then the amounts, since an amount the gateway doesn't
 * give is worked out from the other two.
 */
import type { UsageBalance } from "../../../shared/account/usage.ts";
import { isRecord } from "../../../shared/rules.ts";
import { dataOf, numberValue, quotaAmount, stringValue } from "./values.ts";

export interface UsageStatus {
  /** How many quota units make one unit of money. */
  quotaPerUnit: number | null;
  currency: "USD" | "CNY" | null;
}

export function parseUsageStatus(answer: unknown): UsageStatus {
  const data = dataOf(answer) ?? {};
  const currency = stringValue(data.quota_display_type)?.toUpperCase();
  // A missing `display_in_currency` counts as shown; false alone hides a currency that is known
  // here.
  const isShown = data.display_in_currency !== false && (currency === "USD" || currency === "CNY");
  return { quotaPerUnit: numberValue(data.quota_per_unit), currency: isShown ? currency : null };
}

/** Newer gateways tell the balance in a record of its own, whose members come first. */
export function balanceData(answer: unknown): Record<string, unknown> | null {
  const data = dataOf(answer);
  return data && isRecord(data.balance) ? { ...data, ...data.balance } : data;
}

/** Null when the answer holds no remaining quota at all. The ratio also prices the logs. */
export function parseBalance(
  data: Record<string, unknown>,
  status: UsageStatus,
): { balance: UsageBalance; quotaPerUnit: number | null } | null {
  const number = (name: string) => numberValue(data[name]);
  const unlimited = data.token_unlimited ?? data.unlimited_quota;
  const tokenUnlimited = typeof unlimited === "boolean" ? unlimited : null;
  // Older answers give a single total, and the flag tells whose it is: 500 with `true` is the
  // account's, 5 with `false` the key's. Without a flag it belongs to neither.
  const olderTotal = number("total_available");
  const tokenQuota = number("token_remaining_quota") ?? (tokenUnlimited === false ? olderTotal : null);
  const accountQuota = number("account_remaining_quota") ?? (tokenUnlimited === true ? olderTotal : null);

  const displaySource = shownBalance(data.display_source, { tokenUnlimited, tokenQuota, accountQuota });
  const [first, second] = displaySource === "account" ? [accountQuota, tokenQuota] : [tokenQuota, accountQuota];
  // A quota of 0 is a valid balance; the search goes on just for null.
  const displayQuota = number("display_remaining_quota") ?? first ?? second;
  if (displayQuota === null) return null;

  // A ratio of 0 can't price anything and becomes null. With 1,000 quota worth 2, the ratio is
  // 500, and 250 used quota comes to 0.5.
  const quotaPerUnit = (status.quotaPerUnit ?? ratioOfBalances(number)) || null;
  const totalUsedQuota = number("total_used");
  const balance: UsageBalance = {
    displayRemainingQuota: displayQuota,
    displaySource,
    tokenRemainingQuota: tokenQuota,
    tokenUnlimited,
    accountRemainingQuota: accountQuota,
    currency: stringValue(data.currency) ?? status.currency,
    displayRemainingAmount: number("display_remaining_amount") ?? quotaAmount(displayQuota, quotaPerUnit),
    accountRemainingAmount: number("account_remaining_amount") ?? quotaAmount(accountQuota, quotaPerUnit),
    totalUsedAmount: number("total_used_amount") ?? quotaAmount(totalUsedQuota, quotaPerUnit),
    totalUsedQuota,
    totalUsedTokens: number("total_used_tokens"),
  };
  return { balance, quotaPerUnit };
}

function shownBalance(
  named: unknown,
  known: { tokenUnlimited: boolean | null; tokenQuota: number | null; accountQuota: number | null },
): UsageBalance["displaySource"] {
  // A source the gateway names wins even if its quota is unknown; parseBalance then shows the
  // other quota.
  if (named === "token" || named === "account") return named;
  // An unlimited key has no limit of its own to show, so the account's remainder counts.
  if (known.tokenUnlimited && known.accountQuota !== null) return "account";
  if (known.tokenQuota !== null) return "token";
  return known.accountQuota === null ? null : "account";
}

/** Where the gateway tells a balance both as quota and as money, they give the ratio between the two. */
function ratioOfBalances(number: (name: string) => number | null): number | null {
  for (const owner of ["token", "account"]) {
    const quota = number(`${owner}_remaining_quota`);
    const amount = number(`${owner}_remaining_amount`);
    // The amount must be above 0, or the division would give no finite ratio.
    if (quota !== null && amount !== null && amount > 0) return quota / amount;
  }
  return null;
}
