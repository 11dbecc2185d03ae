// Keeps a file action from being carried out twice, also when the host stopped in the middle of it.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { FilesystemActionPlan } from "./filesystem-action-plan.ts";
import type { SideEffectIdentity } from "./identity.ts";
import { filesystemPlansMatchCurrentOutputs } from "./written-files.ts";

/**
 * Claims the action for a run, or returns the outcome that it had before, in which case nothing may run.
 *
 * `authorizedAt` is when the run's approval was made. Nothing is awaited between the look into the ledger and the claim,
 * so two runs can't both get it.
 */
export async function claimSideEffect(
  host: CorvantaBackendHost,
  identity: SideEffectIdentity,
  suggestion: CommandSuggestion,
  plans: readonly FilesystemActionPlan[],
  authorizedAt?: string,
): Promise<ExecutionRecord | null> {
  const entry = host.sideEffectActionLedger.get(identity.actionId);
  if (entry && entry.fingerprint !== identity.fingerprint) {
    throw new Error("Durable side-effect fingerprint conflict.");
  }
  if (entry?.status === "claimed") {
    const completed = filesystemPlansMatchCurrentOutputs(plans);
    const record = staleClaimRecoveryRecord(identity.actionId, suggestion, plans, completed);
    await settleSideEffect(host, identity, record);
    return record;
  }
  if (entry?.record && outcomeStands(entry.record, plans, authorizedAt)) return entry.record;

  host.sideEffectActionLedger.set(identity.actionId, { ...identity, status: "claimed", record: null });
  try {
    await host.saved();
  } catch (error) {
    // Nothing will run, so the next attempt must not take this claim for one that was cut short.
    if (entry) host.sideEffectActionLedger.set(identity.actionId, entry);
    else host.sideEffectActionLedger.delete(identity.actionId);
    throw error;
  }
  return null;
}

/** Written files that have changed since need the write again; anything else runs again only under a newer approval. */
function outcomeStands(
  record: ExecutionRecord,
  plans: readonly FilesystemActionPlan[],
  authorizedAt?: string,
): boolean {
  const onlyWrites = plans.every((plan) => plan.kind === "write_file");
  if (record.status === "completed" && onlyWrites) return filesystemPlansMatchCurrentOutputs(plans);
  return authorizedAt === undefined || Date.parse(authorizedAt) <= Date.parse(record.finishedAt);
}

/** Records the outcome of a claimed action; a failed one is not tried again under the same approval. */
export async function settleSideEffect(
  host: CorvantaBackendHost,
  identity: SideEffectIdentity,
  record: ExecutionRecord,
): Promise<void> {
  const status = record.status === "completed" ? "completed" : "recovery_required";
  // The ledger outlives the thread, whose deletion must take the lines of its files along.
  const artifacts = record.artifacts.map(({ diff, ...artifact }) => artifact);
  const receipt = { ...record, artifacts, resultSummary: null };
  host.sideEffectActionLedger.set(identity.actionId, { ...identity, status, record: receipt });
  await host.saved();
}

/** The outcome of an action whose run began and never told its end. */
export function staleClaimRecoveryRecord(
  actionId: string,
  { id, label, command }: CommandSuggestion,
  plans: readonly FilesystemActionPlan[],
  completed: boolean,
): ExecutionRecord {
  const now = nowIso();
  return {
    executionId: `recovery-${actionId}`,
    commandId: id,
    label,
    command,
    status: completed ? "completed" : "failed",
    summary: completed
      ? `Recovered completed filesystem action ${actionId} without re-executing it.`
      : `Recovery required for filesystem action ${actionId}; the owned path changed after the previous claim.`,
    stdout: "",
    stderr: completed ? "" : "The stale claimed side effect was not replayed automatically.",
    exitCode: completed ? 0 : 1,
    startedAt: now,
    finishedAt: now,
    artifacts: plans.map(({ destinationPath }) => ({
      path: destinationPath,
      kind: "updated",
      added: null,
      removed: null,
    })),
  };
}
