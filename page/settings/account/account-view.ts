import type { AccountBootstrap, AccountStatus } from "../../../shared/account/account-records.ts";
import { isSelectableVelmoraComposerModel } from "../../../shared/account/model-catalog.ts";
import { velmoraCapabilityLines } from "../login/models/capability-lines.ts";
import { t as loginText } from "../login/texts.ts";
import { shortTime } from "../surface/short-time.ts";
import { t } from "./texts.ts";

const tones: Record<AccountStatus, "success" | "warning" | "neutral" | "error"> = {
  connected: "success",
  offline_cached: "warning",
  unconfigured: "neutral",
  reauth_required: "error",
  secure_storage_unavailable: "error",
};

/** What the settings say of an account, and what they allow. */
export function buildAccountSettingsView({ connection, usage, catalog }: AccountBootstrap) {
  const { status, keyHint, siteId = "production" } = connection;
  // A restored account counts as offline until its catalog is read again, yet the gateway has just told its usage.
  const isSynchronized = status === "offline_cached" && usage.status === "available" && usage.source === "remote";
  const canRefresh = status === "connected" || status === "offline_cached";
  const refreshedAt = shortTime(connection.lastCatalogRefreshAt);
  // The account's own count includes models that the list below it doesn't offer, such as those for embeddings.
  const listedCount = catalog?.entries.filter(isSelectableVelmoraComposerModel).length ?? connection.modelCount;
  return {
    siteLabel: loginText(`login.site.${siteId}`),
    capabilityLines: velmoraCapabilityLines(connection.capabilities),
    statusLabel: t(isSynchronized ? "status.synced" : `status.${status}`),
    statusTone: isSynchronized ? "success" : tones[status],
    credentialLabel: keyHint ? t("key.hint", { hint: keyHint }) : t("key.none"),
    modelCountLabel: t("catalog.count", { count: listedCount }),
    catalogLabel: refreshedAt ? t("catalog.time", { time: refreshedAt }) : t("catalog.never"),
    canRefresh,
    canReplaceCredential: canRefresh || status === "reauth_required",
    canDisconnect: status !== "unconfigured",
  };
}
