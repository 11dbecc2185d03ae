// Turns what an action reported into the run's final record, and keeps that wherever it has to outlast a pause or a crash.
import { existsSync, readFileSync } from "node:fs";
import type { ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { scanWorkspaceArtifactDelta } from "../../agent/artifact-runs/artifact-delta.ts";
import { ownArtifacts } from "../../agent/artifact-runs/own-artifacts.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { inferArtifactsFromRecord } from "../../context/receipts/artifacts.ts";
import { attachTaskResultSummary } from "../../context/receipts/result-summary.ts";
import { letOthersRun } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { bytesForWrite } from "../files/write-file.ts";
import { inferToolActionKind } from "../results/action-adapters.ts";
import { classifyCommandExecutionRecord } from "../results/classify-outcome.ts";
import { normalizeToolActionCommandRecord } from "../results/paper-resource-record.ts";
import { toolActionArtifactsFromCommandRecord } from "../results/tool-action-result.ts";
import { rememberRun } from "./execution-history.ts";
import type { PreparedRun } from "./prepare-run.ts";

export interface Outcome {
  record: ExecutionRecord;
  /** Of a file action, with the step that enters its end in the ledger. */
  plans?: readonly FilesystemActionPlan[];
  settle?(record: ExecutionRecord): Promise<void>;
}

export async function finishRecord(
  host: CorvantaBackendHost,
  run: PreparedRun,
  outcome: Outcome,
  artifactTimes: Map<string, number>,
): Promise<ExecutionRecord> {
  const { sessionId, suggestion, turnMessageId } = run;
  const classified = classifyCommandExecutionRecord(guarded(run, outcome.record), suggestion);
  const own = classified.artifacts.length > 0 ? classified.artifacts : inferArtifactsFromRecord(classified);
  const { path: folder } = host.activeProject;
  const changed = outcome.plans ? [] : await scanWorkspaceArtifactDelta(folder, artifactTimes);
  const made = await ownArtifacts(host, folder, classified, changed);
  const found = made.map((file) => ({ ...file, added: null, removed: null }));
  const normalized = normalizeToolActionCommandRecord({
    ...classified,
    turnMessageId: turnMessageId ?? undefined,
    artifacts: withoutRepeats([...own, ...found, ...run.retainedArtifacts, ...goneFiles(host, run, outcome)]),
  });
  const artifacts = toolActionArtifactsFromCommandRecord(normalized, suggestion);
  const record = attachTaskResultSummary(normalized, inferToolActionKind(suggestion), artifacts);

  if (record.status === "completed") await recordGeneratedFiles(host, run, outcome.plans ?? []);
  await outcome.settle?.(record);
  rememberRun(host, sessionId, record);
  return record;
}

/** What was read while the right to read it ended is not handed on. */
function guarded({ documentGuard }: PreparedRun, record: ExecutionRecord): ExecutionRecord {
  try {
    documentGuard?.();
    return record;
  } catch (error) {
    const summary = "Document file authority changed during extraction.";
    return { ...record, status: "failed", summary, stdout: "", stderr: String(error), exitCode: 1, artifacts: [] };
  }
}

/** What the turn made before and this run took away, so that nobody is offered it any more. */
function goneFiles(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: PreparedRun,
  { plans = [] }: Outcome,
): ExecutionArtifact[] {
  // A write is known again by having made its files and nothing else.
  if (!turnMessageId || plans.some(({ kind }) => kind === "write_file")) return [];
  const latest = new Map<string, ExecutionArtifact>();
  for (const run of host.sessions.get(sessionId)?.executionHistory ?? []) {
    if (run.turnMessageId !== turnMessageId) continue;
    for (const artifact of run.artifacts) if (!latest.has(artifact.path)) latest.set(artifact.path, artifact);
  }
  return [...latest.values()]
    .filter(({ path, kind }) => kind !== "read" && kind !== "deleted" && !existsSync(path))
    .map(({ path }) => ({ path, kind: "deleted", added: null, removed: null, exists: false }));
}

function withoutRepeats(artifacts: ExecutionArtifact[]): ExecutionArtifact[] {
  const seen = new Set<string>();
  return artifacts.filter(({ kind, path }) => !seen.has(`${kind} ${path}`) && seen.add(`${kind} ${path}`));
}

/** A grant lets the task write again over what it has written itself. */
async function recordGeneratedFiles(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: PreparedRun,
  plans: readonly FilesystemActionPlan[],
): Promise<void> {
  const writes = plans.filter((plan) => plan.kind === "write_file");
  if (writes.length === 0 || !host.sessions.get(sessionId)?.workspacePath) return;
  const owner = host.permissionOwner(sessionId, turnMessageId);
  for (const plan of writes) {
    await letOthersRun();
    try {
      const held = readFileSync(plan.destinationPath);
      host.permissionAccess.recordGenerated(owner, plan.destinationPath, bytesForWrite(plan, held));
    } catch {
      // Another program has removed or rewritten the file by now, so it is the task's own no longer.
    }
  }
}
