/*
 * Carries out a single filesystem plan and describes the outcome as a tool result.
 * `executeFilesystemAction` lets `carryOut` check authority and pass the plan on by its kind, to a
 * write, an edit or a transfer. What any of them throws is caught and reported as a failed result.
 * `fileActionIdentity` supplies the fields that batches share, and it reads the clock for
 * `finishedAt`, so it has to be called after the work.
 */
import { randomUUID } from "node:crypto";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import type { FilesystemActionOptions } from "../../agent/side-effects/run-filesystem-plans.ts";
import { nowIso } from "../../core/clock.ts";
import { filesystemActionLabel } from "../local/filesystem-suggestion.ts";
import { type FileOperations, fileOperations, transfer } from "./transfer.ts";
import { editPlannedFile, writePlannedFile } from "./write-file.ts";

export interface FileActionOptions extends Partial<FilesystemActionOptions> {
  taskId?: string | null;
  /**
   * Replaces single operations of a copy or move; those left out keep their defaults.
   */
  operations?: Partial<FileOperations>;
}

export const newFileActionId = (): string => `filesystem-${randomUUID()}`;

/** Carries out one plan and checks the result on disk. Never rejects: a failure is a result too. */
export async function executeFilesystemAction(
  plan: FilesystemActionPlan,
  options: FileActionOptions = {},
): Promise<ToolActionResult> {
  const startedAt = options.startedAt ?? nowIso();
  const label = filesystemActionLabel(plan);
  try {
    const artifact = await carryOut(plan, options);
    return successResult(plan, options, startedAt, `${label} finished and verified: ${artifact.path}`, [artifact]);
  } catch (error) {
    const message = errorMessage(error);
    // Goes by the code at the start of the message, as Node writes it: "EACCES: permission denied"
    // gives `permission_denied`, while the same code further along gives `tool_error`.
    const kind = /^(EACCES|EPERM)\b/.test(message) ? "permission_denied" : "tool_error";
    return {
      ...successResult(plan, options, startedAt, `${label} failed: ${message}`, []),
      status: "failed",
      error: { kind, message, retryable: false },
    };
  }
}

/**
 * Also the base of a failed result, whose caller overrides `status` and `error` after spreading
 * it.
 */
export function successResult(
  plan: FilesystemActionPlan,
  options: FileActionOptions,
  startedAt: string,
  summary: string,
  artifacts: ExecutionArtifact[],
  metadata: Record<string, unknown> = {},
): ToolActionResult {
  return {
    ...fileActionIdentity(options, startedAt),
    adapterId: "filesystem.node",
    actionKind: plan.kind === "edit_file" ? "edit" : "write",
    status: "succeeded",
    summary,
    artifacts,
    error: null,
    metadata: { actionPlan: plan, ...metadata },
  };
}

/** What the result of a plan and that of a batch have in common. */
export function fileActionIdentity(options: FileActionOptions, startedAt: string) {
  // Without an `actionId` each call makes a new one, so a caller that needs the same id twice must
  // settle it first, as the batch does.
  const { actionId = newFileActionId(), taskId = null, turnMessageId = null, approvalId = null } = options;
  const noCommand = { commandExecutionId: null, command: null, approval: null };
  return { actionId, taskId, turnMessageId, approvalId, startedAt, finishedAt: nowIso(), ...noCommand };
}

async function carryOut(plan: FilesystemActionPlan, options: FileActionOptions): Promise<ExecutionArtifact> {
  // In a project batch each plan checks only its own targets; checking all of them for every file would be quadratic.
  const checkAuthority = async () =>
    options.beforeOperationAccess ? options.beforeOperationAccess(plan) : options.beforeAccess?.();
  // Comes before any branch, so a refusal leaves the disk untouched. A transfer gets the check as
  // well, to repeat it between its own steps.
  await checkAuthority();
  if (plan.kind === "write_file") return writePlannedFile(plan, options);
  if (plan.kind === "edit_file") return editPlannedFile(plan);
  return transfer(plan, { operations: { ...fileOperations, ...options.operations }, checkAuthority });
}
