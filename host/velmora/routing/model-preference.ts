// Changing the model of one thread, or the one that new threads start with.
import { randomUUID } from "node:crypto";
import type { VelmoraCatalogEntry } from "../../../shared/account/model-catalog.ts";
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import type { Session } from "../../../shared/session/session.ts";
import { FALLBACK_CONTEXT_WINDOW } from "../../context/budget/context-window.ts";
import { describeContextSurface, getContextCompactionCoordinator } from "../../context/compaction/records.ts";
import { estimateContextItemsTokens } from "../../context/history/token-estimates.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { resolveModelCompatibility } from "../../providers/settings/model-compatibility.ts";
import { accountProviderId, type VelmoraAccountState } from "../account/account-records.ts";
import {
  resolveReasoningPolicy,
  resolveVelmoraModelRequestProtocol,
  selectableCatalogEntries,
} from "../catalog/model-policy.ts";

/** A history that doesn't fit the new model is compacted first; when that fails, the thread keeps its model. */
export async function setSessionModelPreference(
  host: CorvantaBackendHost,
  { sessionId, preference }: { sessionId: string; preference: ModelPreference },
): Promise<ModelPreference> {
  // This await comes before the session is looked up. From there to the point where migrateHistory
  // registers its controller nothing is awaited, so two switches of one session can't both pass
  // the check for a running migration.
  const state = await host.velmoraAccountStore.read();
  if (!state) throw new Error("Velmora model catalog is not available.");
  const session = liveSession(host, sessionId, "The requested session is not available.");
  if (host.sessionLifecycleAbortBySession.has(sessionId)) throw new Error("Model migration is already in progress.");
  // A compaction already pending is refused, not joined: it wasn't started for the new model.
  if (host.pendingCompactionsBySession.has(sessionId)) {
    throw new Error("Context compaction must finish or recover before changing the model.");
  }
  const entry = offeredEntry(state, preference.modelId);
  // Model and effort are both settled before any history is touched, so a request that can't be
  // met costs no compaction.
  const modelPreference = { modelId: entry.id, reasoningEffort: effortFor(entry, preference.reasoningEffort) };

  const previousModel = (session.modelPreference ?? host.accountDefaultModelPreference)?.modelId;
  // Changing only the effort never compacts, nor does a first choice where there is no former
  // model to leave.
  if (previousModel && previousModel !== entry.id && resolveContextSwitchPlan(host, sessionId, entry) !== "direct") {
    await migrateHistory(host, sessionId, previousModel, entry.id);
  }

  // Looked up again because the session may have been deleted or replaced during the compaction; a
  // copy of the earlier object could bring back old contents.
  const changed = { ...liveSession(host, sessionId, "The requested session is no longer available."), modelPreference };
  host.sessions.set(sessionId, changed);
  host.upsertRecentSession(changed, nowIso());
  describeContextSurface(host, changed, surfaceMetadata(entry));
  // The caller hears of success only once the save has gone through.
  await host.saved();
  return { ...modelPreference };
}

/** The threads that exist keep the model that they were using. */
export async function setDefaultModelPreference(
  host: CorvantaBackendHost,
  { preference }: { preference: ModelPreference },
): Promise<ModelPreference> {
  // Read before the coordinator stores the new default, after which the former one could no longer
  // be found in the store.
  const previous = host.accountDefaultModelPreference ?? (await host.velmoraAccountStore.read())?.defaults;
  const stored = await host.velmoraAccountCoordinator.setDefaultPreference(preference);
  // Sessions without a preference follow the default, so the former one is written into each of
  // them before the host's default changes. Setting a key that the map already has adds no entry,
  // so the loop still ends.
  for (const session of host.sessions.values()) {
    if (previous && !session.modelPreference) {
      host.sessions.set(session.id, { ...session, modelPreference: { ...previous } });
    }
  }
  host.accountDefaultModelPreference = { ...stored };
  await host.saved();
  return stored;
}

/**
 * A cancelled session counts as gone even while the map still holds it. The caller passes the
 * message, which tells at which stage the session was lost.
 */
function liveSession(host: CorvantaBackendHost, sessionId: string, refusal: string): Session {
  const session = host.sessions.get(sessionId);
  if (!session || host.cancelledSessions.has(sessionId)) throw new Error(refusal);
  return session;
}

function offeredEntry({ catalog, selectedModelIds = [] }: VelmoraAccountState, modelId: string): VelmoraCatalogEntry {
  // An empty selection means no restriction: every selectable entry of the catalog is then
  // offered.
  const isSelected = selectedModelIds.length === 0 || selectedModelIds.includes(modelId);
  const entry = isSelected && selectableCatalogEntries(catalog).find(({ id }) => id === modelId);
  if (!entry) throw new Error("The requested Velmora model is not available.");
  return entry;
}

function effortFor(entry: VelmoraCatalogEntry, requested: string | null): string | null {
  // Only an explicit false forbids leaving the effort out; an entry that says nothing about it
  // allows null.
  if (requested === null && entry.allowsReasoningOmission === false) {
    throw new Error("The requested reasoning effort is required for this model.");
  }
  const { effectiveEffort } = resolveReasoningPolicy(entry.id, requested);
  // The policy may answer with another effort than the one asked for. If "high" came back as
  // "medium", the request would be refused, so the user never gets a different effort unawares.
  if (requested !== null && requested !== effectiveEffort) {
    throw new Error("The requested reasoning effort is not available for this model.");
  }
  // For a request of null this is whatever the policy settles on, which is what gets stored.
  return effectiveEffort;
}

/** Measures against the same window as the first request after the switch will. */
function resolveContextSwitchPlan(
  host: CorvantaBackendHost,
  sessionId: string,
  { id, contextWindow }: VelmoraCatalogEntry,
): "direct" | "compact" {
  // The history has to be in place before its items are counted below.
  host.ensureContextHistory(sessionId);
  // A limit from the preferences comes before the catalog's window. A result of 0 leads to the
  // fallback, so a preference of 0 doesn't return to the catalog's value.
  const window = (host.preferences.modelContextLimits?.[id]?.contextWindow ?? contextWindow) || FALLBACK_CONTEXT_WINDOW;
  const tokens = estimateContextItemsTokens(host.contextManager.normalizedItems(sessionId));
  // With a window of 100,000 and a ratio of 0.8, 79,999 tokens switch directly and 80,000 are
  // compacted first.
  return tokens < Math.floor(window * host.autoCompactRatioForModel(id)) ? "direct" : "compact";
}

async function migrateHistory(host: CorvantaBackendHost, sessionId: string, fromModel: string, toModel: string) {
  const migration = new AbortController();
  // Set before the compaction is requested, so that the target model is known from its start.
  host.compactionTargetModelBySession.set(sessionId, toModel);
  // Also serves as the lock: while this entry exists, setSessionModelPreference refuses another
  // switch of the session.
  host.sessionLifecycleAbortBySession.set(sessionId, migration);
  try {
    // A fresh id for each attempt, so a retry after a failure isn't taken for the same mutation.
    const mutationId = `model-switch:${randomUUID()}`;
    const { status, reason, execution } = host.compactContext({ sessionId, mutationId, reason: "model_switch" });
    if (status === "rejected")
      throw new Error(`Model migration compaction was rejected: ${reason ?? "unknown reason"}`);
    // Without this id there is no job to wait for, and the switch would go on with an uncompacted
    // history.
    if (!execution.operationId) throw new Error("Model migration compaction has no operation identity.");
    await host.inferenceScheduler.waitForJob(execution.operationId, migration.signal);

    const session = liveSession(host, sessionId, "The requested session was deleted during model migration.");
    // The end of the job doesn't prove success, so the outcome is read from the coordinator's
    // state. A paused queue counts as failure whatever the state says.
    const { state, queuePaused, error } = getContextCompactionCoordinator(host, session).current;
    if (state === "failed" || queuePaused) {
      throw new Error(`Model migration compaction failed: ${error ?? "unknown error"}`);
    }
    if (state !== "completed") throw new Error("Model migration compaction did not complete.");
    // Guards against a model change made during the wait. A session without a preference counts as
    // still on the former model; one that has moved from A to C meanwhile stops a switch from A to
    // B.
    if ((session.modelPreference?.modelId ?? fromModel) !== fromModel) {
      throw new Error("The requested session changed during model migration.");
    }
  } finally {
    // Runs on every outcome, so a failed migration doesn't block the next attempt.
    host.compactionTargetModelBySession.delete(sessionId);
    // Removes only its own controller; one that other work has put there since stays.
    if (host.sessionLifecycleAbortBySession.get(sessionId) === migration) {
      host.sessionLifecycleAbortBySession.delete(sessionId);
    }
  }
}

/**
 * Describes the new model for the session's context record. Compatibility is resolved for the
 * single protocol that requests to this model use, not for all the endpoint types that the entry
 * lists.
 */
function surfaceMetadata(entry: VelmoraCatalogEntry) {
  const { modelId, providerId, compatibilityKey, source, contextWindow, supportsTools, toolContractVersion } =
    resolveModelCompatibility({
      ...entry,
      modelId: entry.id,
      providerId: accountProviderId,
      endpointTypes: [resolveVelmoraModelRequestProtocol(entry.id, entry.endpointTypes)],
    });
  const compatibility = { compatibilityKey, compatibilitySource: source };
  return { modelId, providerId, ...compatibility, contextWindow, supportsTools, toolContractVersion };
}
