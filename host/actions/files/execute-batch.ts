/*
 * Runs a list of filesystem plans in order and folds their results into a single tool result. Each
 * plan goes through `executeFilesystemAction`, which turns failures into results, so the loop
 * needs no catch of its own. `beforeAccess` runs once ahead of the loop and `afterBatch` once
 * behind it, also when the loop stopped early. `batchOutcome` then derives status, counts and
 * warnings from the collected results.
 */
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { nowIso } from "../../core/clock.ts";
import {
  executeFilesystemAction,
  type FileActionOptions,
  fileActionIdentity,
  newFileActionId,
} from "./execute-plan.ts";

/** Carries out plans one after another. Rejects only when the first authority check does, before any file is touched. */
export async function executeFilesystemActions(
  plans: readonly FilesystemActionPlan[],
  options: FileActionOptions = {},
): Promise<ToolActionResult> {
  // Settled once, so that the batch and its parts share a start time and an id: with the id "x",
  // the parts are "x-1", "x-2" and so on.
  const { actionId = newFileActionId(), startedAt = nowIso() } = options;
  await options.beforeAccess?.();

  const results: ToolActionResult[] = [];
  for (const [index, plan] of plans.entries()) {
    const result = await executeFilesystemAction(plan, { ...options, startedAt, actionId: `${actionId}-${index + 1}` });
    results.push(result);
    if (options.stopOnFailure && result.status !== "succeeded") break;
  }
  // By now files may have been written, so a failing final check becomes part of the result
  // instead of a rejection that would lose the artifacts.
  let validationError: string | null = null;
  try {
    await options.afterBatch?.();
  } catch (error) {
    validationError = errorMessage(error);
  }
  return {
    ...fileActionIdentity({ ...options, actionId }, startedAt),
    ...batchOutcome(plans, results, validationError),
  };
}

function batchOutcome(
  plans: readonly FilesystemActionPlan[],
  results: ToolActionResult[],
  validationError: string | null,
) {
  const failed = results.filter(({ status }) => status !== "succeeded");
  const succeeded = results.length - failed.length;
  // Plans behind an early stop have no result. Of three plans with the second failing, two results
  // exist and one plan was skipped.
  const skipped = plans.length - results.length;
  const isValid = validationError === null;
  const warnings = [
    ...failed.map(({ error, summary }) => error?.message ?? summary),
    ...(isValid ? [] : [validationError]),
  ];
  // Each failed plan adds one warning and so does a failed final check, so no warnings means that
  // nothing went wrong.
  const isWhole = warnings.length === 0;
  const artifacts = results.flatMap((result) => result.artifacts);
  const share = `${succeeded}/${plans.length}`;

  return {
    adapterId: "filesystem.node.batch",
    actionKind: "write",
    status: isWhole ? "succeeded" : "failed",
    summary: isValid
      ? `${share} filesystem actions succeeded.`
      : `Filesystem batch validation failed after ${share} actions succeeded: ${validationError}`,
    artifacts,
    error: isWhole ? null : { kind: "tool_error", message: warnings.join("\n"), retryable: false },
    resultSummary: {
      schemaVersion: 1,
      kind: "generic",
      status: isWhole ? "succeeded" : succeeded > 0 ? "partial" : "failed",
      title: "Filesystem action batch",
      detail: `${succeeded} succeeded and ${failed.length} failed.${isValid ? "" : ` Final batch validation failed: ${validationError}`}`,
      primaryArtifactPath: artifacts[0]?.path ?? null,
      metrics: [
        { key: "succeeded", label: "Succeeded", value: String(succeeded) },
        { key: "failed", label: "Failed", value: String(failed.length) },
      ],
      artifacts,
      sources: [],
      warnings,
    },
    metadata: {
      succeededActions: succeeded,
      failedActions: failed.length,
      ...(skipped > 0 && { skippedActions: skipped }),
      ...(!isValid && { batchValidationError: validationError }),
      results: results.map(({ status, summary, error }, index) => {
        // Results are pushed in plan order without gaps, so the same index finds the plan.
        return { index, kind: plans[index]?.kind, status, summary, error };
      }),
    },
  } satisfies Partial<ToolActionResult>;
}
