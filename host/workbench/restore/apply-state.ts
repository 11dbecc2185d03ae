import { normalizeDesktopPreferences } from "../../../shared/preferences/desktop-preferences.ts";
import { nowIso } from "../../core/clock.ts";
import {
  isDurableSideEffectLedgerEntry,
  isPersistedMemoryReceipt,
  isSubagentGraphSnapshot,
} from "../../core/records/persisted-records.ts";
import { overUsual, StoredRecords, when } from "../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { normalizeDeveloperSettings } from "../defaults/developer-settings.ts";
import { createInitialState } from "../defaults/initial-state.ts";
import { shouldResetLegacySeedState } from "../defaults/legacy-seed.ts";
import { mergeDefaultPluginRegistry } from "../defaults/plugin-registry.ts";
import { readLaterMembers } from "../document/later-members.ts";
import type { StoredWorkbenchState } from "../document/read-document.ts";
import { restoreFocus } from "./restore-focus.ts";
import { restoreProviderSettings } from "./restore-providers.ts";
import { restoreSessions } from "./restore-sessions.ts";

/** Makes the document the host's state. What it lacks comes from the initial state: an empty one is a first start. */
export function applyState(
  host: CorvantaBackendHost,
  document: StoredWorkbenchState,
  { existingPersistedUser = false } = {},
): void {
  const records = new StoredRecords(document);
  const initial = createInitialState();
  host.workspaceMemory.replace(records.list("workspaceMemoryReceipts", when(isPersistedMemoryReceipt)));
  restoreSessions(host, records);
  const focus = overUsual(initial.focus, document);
  restoreFocus(host, document, shouldResetLegacySeedState(focus) ? initial.focus : focus);

  const { enableVideoCorvantaPlugin, enableImageToUiPlugin } = host.options;
  Object.assign(host, overUsual(initial.records, document), {
    preferences: normalizeDesktopPreferences(document.preferences, { existingPersistedUser }),
    developerSettings: normalizeDeveloperSettings(document.developerSettings),
    pluginRegistry: mergeDefaultPluginRegistry(
      document.pluginRegistry,
      enableVideoCorvantaPlugin,
      enableImageToUiPlugin,
    ),
    laterMembers: readLaterMembers(document),
  });
  for (const [id, entry] of records.entries("sideEffectActionLedger", when(isDurableSideEffectLedgerEntry))) {
    host.sideEffectActionLedger.set(id, entry);
  }
  records.warnOfRefused();

  const graph = document.subagentExecutionGraph;
  host.subagentExecutionGraph = host.restoreSubagentGraph(isSubagentGraphSnapshot(graph) ? graph : null);
  host.restoreToolLoopCheckpoints();
  restoreProviderSettings(host, document.providerSettings);
  host.providerRuntimeStatus = {
    ...host.providerService.testActiveRoute(host.developerSettings),
    lastCheckedAt: nowIso(),
  };
  host.refreshRoutePolicy?.();
  host.refreshSkillRegistry?.();
}
