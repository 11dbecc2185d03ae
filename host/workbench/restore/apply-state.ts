/*
 * Fills the host from a stored document in a fixed order: memory receipts, sessions, focus, plain
 * records, provider settings, then the restore of each subject that has one. The steps that go
 * through the shared StoredRecords leave their refusals there, and that list is the result.
 * Nothing is rolled back when a step throws, so the caller has to deal with a half-filled host.
 */
import { normalizeDesktopPreferences } from "../../../shared/preferences/desktop-preferences.ts";
import { nowIso } from "../../core/clock.ts";
import { normalizeDeveloperSettings } from "../../core/records/developer-settings.ts";
import { isPersistedMemoryReceipt } from "../../core/records/persisted-records.ts";
import { ifValid, StoredRecords } from "../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { mergeDefaultPluginRegistry } from "../../skills/registries/default-plugin-registry.ts";
import { createInitialState } from "../defaults/initial-state.ts";
import { shouldResetLegacySeedState } from "../defaults/legacy-seed.ts";
import { isStoredMember } from "../document/members.ts";
import type { StoredWorkbenchState } from "../document/read-document.ts";
import { restoreFocus } from "./restore-focus.ts";
import { restoreProviderSettings } from "./restore-providers.ts";
import { restoreSessions } from "./restore-sessions.ts";

/**
 * Makes the document the host's state and returns what had to be left out. What it lacks comes from the initial state:
 * an empty document is a first start.
 */
export function applyState(
  host: CorvantaBackendHost,
  document: StoredWorkbenchState,
  { existingPersistedUser = false } = {},
): string[] {
  // The callback asks the host when it is called, so it knows the restored sessions only after
  // restoreSessions has run.
  const records = new StoredRecords(document, (sessionId) => host.sessions.has(sessionId));
  const initial = createInitialState();
  host.workspaceMemory.replace(records.list("workspaceMemoryReceipts", ifValid(isPersistedMemoryReceipt)));
  restoreSessions(host, records);
  const focus = records.withDefaults(initial.focus);
  restoreFocus(host, records, shouldResetLegacySeedState(focus) ? initial.focus : focus);

  const { enableVideoCorvantaPlugin, enableImageToUiPlugin } = host.options;
  // Later members win over earlier ones, so the normalized preferences, developer settings and
  // merged registry replace what the spread of stored records brings.
  Object.assign(host, records.withDefaults(initial.records), {
    preferences: normalizeDesktopPreferences(document.preferences, { existingPersistedUser }),
    developerSettings: normalizeDeveloperSettings(document.developerSettings),
    pluginRegistry: mergeDefaultPluginRegistry(
      document.pluginRegistry,
      enableVideoCorvantaPlugin,
      enableImageToUiPlugin,
    ),
  });
  restoreProviderSettings(host, document.providerSettings);
  // Needs the developer settings and provider settings restored above; tested earlier, the route
  // would be that of the host before the restore.
  host.providerRuntimeStatus = {
    ...host.providerService.testActiveRoute(host.developerSettings),
    lastCheckedAt: nowIso(),
  };
  for (const subject of host.subjects) subject.restore?.(host, records);
  // A member with an unknown name counts as refused. That makes the returned list non-empty, which
  // is how hydrate learns to keep a copy before the next save drops the member.
  for (const name of Object.keys(document)) if (!isStoredMember(name)) records.refuse(name);
  host.refreshRoutePolicy();
  host.refreshSkillRegistry();
  return records.refused;
}
