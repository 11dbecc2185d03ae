/*
 * Puts new developer or provider settings into effect on the host and saves them, or brings back
 * the old ones if they can't be saved. Both operations remember the fields that they replace, set
 * the new values, renew what depends on them and save last. The error of a failed save still
 * reaches the caller.
 */
import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import type { DeveloperSettings } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";
import { normalizeDeveloperSettings } from "../../core/records/developer-settings.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export function updateDeveloperSettings(host: CorvantaBackendHost, settings: DeveloperSettings): DeveloperSettings {
  const { developerSettings, accountAuth } = host;
  const wasOpen = opensProviders(developerSettings);
  host.developerSettings = normalizeDeveloperSettings(settings);
  // The hint is due only on the step from closed to open, and only without a connected provider.
  // Saving open settings again leaves accountAuth alone.
  if (!wasOpen && opensProviders(host.developerSettings) && !accountAuth.connectedProviderId) {
    // A new object takes the place of the old one instead of changing it, because the old one is
    // what a failed save puts back.
    host.accountAuth = {
      ...accountAuth,
      usageSummary:
        "Provider routing is enabled. Save provider settings (API key, base URL, model) and reconnect account to use live responses.",
      ...(accountAuth.mode !== "connected" && { authType: "local" }),
    };
  }
  renewRoutes(host, "Developer mode changed, so provider diagnostics should be revalidated.");
  saveOrTakeBack(host, () => Object.assign(host, { developerSettings, accountAuth }));
  return host.developerSettings;
}

export function updateProviderSettings(host: CorvantaBackendHost, settings: ProviderSettings): ProviderSettings {
  const { providerSettings, providerRuntimeStatus } = host;
  host.providerSettings = host.providerService.updateSettings(settings);
  // The route is tested after updateSettings, so the status belongs to the new settings.
  const status = host.providerService.testActiveRoute(host.developerSettings);
  host.providerRuntimeStatus = { ...status, lastCheckedAt: nowIso() };
  renewRoutes(host, "Provider settings changed and a diagnostics refresh was scheduled.");
  saveOrTakeBack(host, () => {
    // Should the providers' own file refuse too, the next start brings it in line with the document.
    Object.assign(host, { providerSettings, providerRuntimeStatus });
    // Goes last because it can throw too: by then the host's own fields are already back.
    host.providerService.updateSettings(providerSettings);
  });
  return host.providerSettings;
}

/** Whether the user may route prompts through providers of their own. */
const opensProviders = ({ enabled, allowList }: DeveloperSettings) => enabled && allowList.providerSettings === true;

function renewRoutes(host: CorvantaBackendHost, reason: string): void {
  host.refreshRoutePolicy();
  host.enqueueAutomationTask("provider-health", "Provider health refresh", reason, "queued");
  host.signals = host.buildSignals(host.getLatestPromptSummary());
}

/** The page keeps showing the old settings after a refusal, so the new ones must not stay in effect. */
function saveOrTakeBack(host: CorvantaBackendHost, takeBack: () => void): void {
  try {
    host.persist();
  } catch (error) {
    takeBack();
    // renewRoutes has worked out the policy from the refused settings, so it must be worked out
    // again from the restored ones.
    host.refreshRoutePolicy();
    throw error;
  }
}
