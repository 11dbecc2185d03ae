import { hash } from "node:crypto";
import { readFileSync, statSync } from "node:fs";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { nowIso } from "../../core/clock.ts";
import { letOthersRun } from "../../core/time-slices.ts";
import type { InferenceScheduler } from "../../sessions/scheduler/inference-scheduler.ts";
import { type ResourceLeaseRequest, resourceLeaseForActionPlan } from "../../sessions/scheduler/resource-leases.ts";
import type { FilesystemActionPlan, FileWritePlan } from "./filesystem-action-plan.ts";

/** Called right before the disk is touched, since the right to do so may have ended meanwhile; each throws then. */
export interface FilesystemAccessChecks {
  beforeAccess?(): void | Promise<void>;
  beforeOperationAccess?(plan: FilesystemActionPlan): void | Promise<void>;
  /** Called for all writes before the first one, and for each again at the moment at which it replaces its file. */
  beforeReplace?(plan: FileWritePlan): void;
  afterReplace?(plan: FileWritePlan, bytes: Uint8Array): void;
  afterBatch?(): void | Promise<void>;
  stopOnFailure?: boolean;
}

export interface FilesystemActionOptions extends FilesystemAccessChecks {
  actionId: string;
  startedAt: string;
  turnMessageId: string | null;
  approvalId: string | null;
}

/** Who carries out file operations. */
export interface FilesystemActionExecutor {
  executeFilesystemAction(plan: FilesystemActionPlan, options: FilesystemActionOptions): Promise<ToolActionResult>;
  executeFilesystemActions(
    plans: readonly FilesystemActionPlan[],
    options: FilesystemActionOptions,
  ): Promise<ToolActionResult>;
}

export interface FilesystemSideEffect {
  plans: readonly FilesystemActionPlan[] | null;
  suggestion: CommandSuggestion;
  executionId: string;
  startedAt: string;
  turnMessageId: string | null;
  approvalId: string | null;
  /** With a workspace, the work waits until nobody else is at its paths. */
  scheduler?: Pick<InferenceScheduler, "withResourceLease">;
  workspacePath: string | null;
  accessChecks?: FilesystemAccessChecks;
}

/** Runs the plans and tells the outcome, a failure too; null when there are none. */
export async function executeFilesystemSideEffectPlan(
  executor: FilesystemActionExecutor,
  sideEffect: FilesystemSideEffect,
): Promise<ExecutionRecord | null> {
  const { plans, suggestion, executionId, startedAt, scheduler, workspacePath } = sideEffect;
  if (!plans?.length) return null;
  try {
    const run = () => runPlans(executor, plans, sideEffect);
    const result =
      scheduler && workspacePath
        ? await scheduler.withResourceLease(leaseForPlans(workspacePath, plans), run, executionId)
        : await run();
    return commandRecordFromFilesystemResult(result, suggestion, executionId, startedAt);
  } catch (error) {
    const message = errorMessage(error);
    return {
      ...recordOf(suggestion, executionId, startedAt),
      status: "failed",
      summary: `Filesystem action failed: ${message}`,
      stdout: "",
      stderr: message,
      exitCode: 1,
      finishedAt: nowIso(),
      artifacts: [],
    };
  }
}

export function commandRecordFromFilesystemResult(
  result: ToolActionResult,
  suggestion: CommandSuggestion,
  executionId: string,
  startedAt: string,
): ExecutionRecord {
  const succeeded = result.status === "succeeded";
  return {
    ...recordOf(suggestion, executionId, startedAt),
    status: succeeded ? "completed" : "failed",
    summary: result.summary,
    stdout: result.artifacts.map(({ kind, path }) => `${kind}: ${path}`).join("\n"),
    stderr: result.error?.message ?? "",
    exitCode: succeeded ? 0 : 1,
    finishedAt: result.finishedAt ?? nowIso(),
    artifacts: result.artifacts,
    resultSummary: result.resultSummary ?? null,
  };
}

const recordOf = ({ id, label, command }: CommandSuggestion, executionId: string, startedAt: string) => ({
  executionId,
  commandId: id,
  label,
  command,
  startedAt,
});

async function runPlans(
  executor: FilesystemActionExecutor,
  plans: readonly FilesystemActionPlan[],
  { executionId, startedAt, turnMessageId, approvalId, accessChecks }: FilesystemSideEffect,
): Promise<ToolActionResult> {
  const options = { ...accessChecks, actionId: executionId, startedAt, turnMessageId, approvalId };
  for (const write of plans.filter((plan) => plan.kind === "write_file")) {
    await letOthersRun();
    accessChecks?.beforeReplace?.(write);
    assertEditedFileIsUnchanged(write);
  }
  const [plan] = plans;
  return plan && plans.length === 1
    ? executor.executeFilesystemAction(plan, options)
    : executor.executeFilesystemActions(plans, options);
}

/** An edit holds the whole file as it was when it was made: written over a newer one, it would undo that one. */
export function assertEditedFileIsUnchanged(plan: FileWritePlan): void {
  const { destinationPath: path, replaces } = plan;
  if (replaces === undefined) return;
  if (!statSync(path, { throwIfNoEntry: false })?.isFile())
    throw new Error(`${path} is gone since the edit was prepared.`);
  if (hash("sha256", readFileSync(path)) !== replaces) {
    throw new Error(`${path} has changed since the edit was prepared. Read it again and repeat the edit.`);
  }
}

/** One lease for all the plans, so that nobody comes between two of them. */
function leaseForPlans(workspacePath: string, plans: readonly FilesystemActionPlan[]): ResourceLeaseRequest {
  const ownedPaths = plans.flatMap((plan) => resourceLeaseForActionPlan(workspacePath, plan).ownedPaths);
  return { workspacePath, ownedPaths, access: "write" };
}
