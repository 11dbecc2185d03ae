/*
 * Ties a WeCom download to the turn and account that started it, and records the delivered files
 * in the execution history. The owner object is made before the download and gives the delivery
 * its ownership check and its write lease. Once the files are verified, each gets a history record
 * and a step. The record builder at the end also serves plain reads.
 */
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { addToHistory } from "../../../actions/executor/execution-history.ts";
import { buildTaskResultSummaryFromCommand } from "../../../context/receipts/result-summary.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InformationalCall } from "../informational-call.ts";
import { ownedTurn } from "./owned-turn.ts";
import type { WecomDownloadDelivery, WecomDownloadOwner, WecomReader } from "./services.ts";

export const isWecomDownload = (operation: string): boolean =>
  operation === "disk.files.download" || operation === "media.download";

/** Binds a download to the turn and the account that asked for it; the delivery checks both before each of its steps. */
export function wecomDownloadOwner(
  host: CorvantaBackendHost,
  call: InformationalCall,
  account: { connector: WecomReader; bindingFingerprint: string },
  signal: AbortSignal,
): WecomDownloadOwner {
  const turn = ownedTurn(host, call);
  if (!turn?.workspacePath) throw new Error("WECOM_DOWNLOAD_OWNER_REQUIRED");
  const { sessionId, operationId, workspacePath } = turn;
  const { connector, bindingFingerprint } = account;
  // The runtime is remembered as an object, so a runtime that replaces it under the same session
  // id counts as a different owner.
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  // A cancellation can show in the request's signal or in the host's set of cancelled sessions, so
  // both are asked.
  const isCancelled = () => signal.aborted || host.cancelledSessions.has(sessionId);
  // The turn is worked out again and compared by content, since each look builds a new object. If
  // the turn has ended, the result is null and cannot match.
  const isSameTurn = () =>
    host.sessionRuntimeRegistry.get(sessionId) === runtime &&
    runtime?.workspacePath === workspacePath &&
    canonicalJson(ownedTurn(host, call)) === canonicalJson(turn);

  return {
    ...turn,
    bindingFingerprint,
    // Cancellation is checked again after the fingerprint arrives, because the user can stop the
    // turn during that wait. The turn is compared last for the same reason: nothing is awaited
    // between that comparison and the return.
    async assertOwner() {
      if (isCancelled()) throw new Error("WECOM_CANCELLED");
      if ((await connector.bindingFingerprint()) !== bindingFingerprint) throw new Error("WECOM_ACCOUNT_CHANGED");
      if (isCancelled() || !isSameTurn()) throw new Error("WECOM_DOWNLOAD_OWNER_CHANGED");
    },
    // The lease covers only the destination path, for writing, and is held in the name of the
    // operation.
    withLease: (path, copy) =>
      host.inferenceScheduler.withResourceLease(
        { workspacePath, ownedPaths: [path], access: "write" },
        copy,
        operationId,
      ),
  };
}

/** Records each verified file in the turn. Throws when there is none, so that an empty download is no success. */
export async function publishWecomDownload(
  host: CorvantaBackendHost,
  call: InformationalCall,
  delivery: WecomDownloadDelivery,
): Promise<void> {
  // The files are asked for before anything is recorded, so an empty delivery leaves neither a
  // record nor a step.
  const actions = await delivery.verifiedActions();
  if (actions.length === 0) throw new Error("WECOM_INCOMPLETE_CONTENT");
  for (const action of actions) {
    const record = downloadRecord(host, call, action);
    // The summary is derived from the record, so the record is built first and the summary joined
    // to it afterwards.
    const resultSummary = buildTaskResultSummaryFromCommand(record, "download", action.artifacts);
    addToHistory(host, call.ownerId ?? "", { ...record, resultSummary });
    // The action's id is also the execution id of its record, which links the step to the history
    // entry.
    const result = { ...action, commandExecutionId: action.actionId, resultSummary };
    host.pushToolActionStep("artifact_recorded", result, "WeCom download", action.summary, call.step.agentRole);
  }
  host.schedulePersist();
}

function downloadRecord(host: CorvantaBackendHost, call: InformationalCall, action: ToolActionResult): ExecutionRecord {
  // An action that has no finishing time gets the present one.
  const { actionId, summary, metadata, startedAt, finishedAt, artifacts } = action;
  return wecomRecord(host, call, {
    executionId: actionId,
    label: "WeCom download",
    summary,
    stdout: JSON.stringify(metadata.wecomDownload ?? {}),
    startedAt,
    finishedAt: finishedAt ?? nowIso(),
    artifacts,
  });
}

/** A completed record of the call's operation. */
export function wecomRecord(
  host: CorvantaBackendHost,
  { toolCall }: InformationalCall,
  particulars: Pick<ExecutionRecord, "executionId" | "label" | "summary" | "stdout"> & Partial<ExecutionRecord>,
): ExecutionRecord {
  // The particulars are spread last and override the defaults. A download thus keeps the times and
  // artifacts of its action, while a read that gives none gets the present time and an empty list.
  return {
    commandId: toolCall.id,
    turnMessageId: host.activeRuntimeTurnMessageId ?? undefined,
    command: String(toolCall.input.operation),
    status: "completed",
    stderr: "",
    exitCode: 0,
    startedAt: nowIso(),
    finishedAt: nowIso(),
    artifacts: [],
    ...particulars,
  };
}
