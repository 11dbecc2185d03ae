// A batch of file calls that stopped halfway: what has run keeps its result, and only the rest is asked for again.
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ProviderContinuation, ToolCallResult, ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { completeResults, resultsById } from "../tool-answers.ts";
import { newFileApprovalId } from "./file-access-approval.ts";
import { describeOperations, reviewOfChanges, writtenPathBindings } from "./file-batch-texts.ts";

/** Its continuation holds the results so far. */
type StoppedBatch = ApprovalRequest & { providerContinuation: ProviderContinuation };

export const deferredResult = (call: ToolCallUse): ToolCallResult =>
  toolErrorResult(
    call,
    "This sibling tool was deferred while file access required approval. Submit it again if still needed.",
  );

export function retainPausedFileAccessApproval(host: CorvantaBackendHost, batch: StoppedBatch): void {
  // Narrowed first, because the choice below depends on whether any operation is left.
  const rest = remainingBatch(batch);
  if (rest.filePermission.operations.length > 0) {
    const lines = describeOperations(rest.filePermission.operations, " (including all descendants)");
    // `rest` follows `batch` so that the narrowed calls, operations and review text replace the
    // full ones. The results so far stay in the continuation.
    host.createPendingApproval({
      ...batch,
      ...rest,
      id: newFileApprovalId(),
      title: "Approve remaining file actions",
      detail: `The task paused after completed actions. Only the remaining actions require approval:\n${lines}`,
      createdAt: nowIso(),
    });
  } else {
    // Nothing is left to ask, so the results are recorded at once, with `deferredResult` supplying
    // the answer for calls that have none.
    host.checkpointToolResults(batch, completeResults(batch.providerContinuation, deferredResult).toolResults);
  }
  host.schedulePersist();
}

/** The members that narrow a file approval to its calls without a result. */
export function remainingBatch({ providerContinuation, filePermission }: StoppedBatch) {
  const { previousToolCalls, approvedToolCallIds, priorToolResults, policyContext } = providerContinuation;
  const done = resultsById(priorToolResults);
  // With calls a, b and c, of which a and b were approved and a has a result, just b remains. A
  // missing list of approved ids counts every call as approved.
  const calls = previousToolCalls.filter(({ id }) => !done.has(id) && (approvedToolCallIds?.includes(id) ?? true));
  const ids = calls.map(({ id }) => id);
  // Worked out again just to know which paths still matter. The bindings kept below are the stored
  // ones, so they still say what each path stood for when the user was asked.
  const paths = writtenPathBindings(calls, policyContext?.workspacePath ?? null).map(({ path }) => path);
  // `editableText` is set to undefined on purpose: if just reads remain, `reviewOfChanges` adds
  // nothing, and the spread over the old batch would otherwise keep showing changes that have
  // already run.
  return {
    kind: "file_access" as const,
    editableText: undefined,
    ...reviewOfChanges(calls),
    providerContinuation: { ...providerContinuation, approvedToolCallIds: ids },
    filePermission: {
      globalSecurityRevision: filePermission?.globalSecurityRevision ?? 0,
      operations: filePermission?.operations.filter(({ toolCallId }) => ids.includes(toolCallId)) ?? [],
      pathBindings: filePermission?.pathBindings?.filter(({ path }) => paths.includes(path)),
    },
  };
}
