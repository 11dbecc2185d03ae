import { emptyUsage, type VelmoraUsageSnapshot } from "../../../shared/account/usage.ts";
import { generations } from "../guards.ts";
import { render } from "../render.ts";
import { state } from "../state.ts";

/** Never rejects; an answer for an account that the user has left is dropped. */
export async function refreshAccountUsage(): Promise<void> {
  if (!state.account) return;
  const generation = generations.accountConnectionGeneration;
  const site = accountSite();
  const usage = await corvantaApi.getAccountUsage().catch(() => unavailableAccountUsageSnapshot());
  if (!state.account || generation !== generations.accountConnectionGeneration || site !== accountSite()) return;
  state.account = { ...state.account, usage };
}

/** The account screen's refresh, which says what it came to. */
export async function handleRefreshAccountUsage(): Promise<void> {
  if (state.accountUsageRefreshPending || !state.account) return;
  const generation = generations.accountConnectionGeneration;
  state.accountUsageRefreshPending = true;
  state.accountSettingsMessage = "";
  render();
  await refreshAccountUsage();
  // Whoever changed the connection has taken care of the message and the flag.
  if (generation !== generations.accountConnectionGeneration) return;
  const isAvailable = state.account.usage.status === "available";
  state.accountSettingsMessage = isAvailable ? "用量已刷新。" : "暂时无法同步用量。";
  state.accountUsageRefreshPending = false;
  render();
}

const accountSite = () => state.account?.connection.siteId ?? "production";

export function unavailableAccountUsageSnapshot(
  message = "Velmora usage data is not available yet.",
): VelmoraUsageSnapshot {
  return emptyUsage(message, "none", new Date().toISOString());
}
