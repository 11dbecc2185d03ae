/*
 * Takes a thread back to a saved checkpoint and answers with the session as it then is. A request
 * first waits for its turn in the session's runtime, then runs again within the session's
 * execution context, where the checkpoint is looked up and applied. State, outline and summary are
 * replaced, while the message list only gains a note about the restore. The host is persisted
 * after all these changes.
 */
import { CHECKPOINT_RESTORED } from "../../../shared/session/commands/control-commands.ts";
import type { Session, SessionCheckpoint } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { messageTimeLabel } from "../../../shared/text/time-labels.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { createMessage, getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { endStates } from "../settlement/lifecycle-state.ts";

const texts = {
  restored: {
    "zh-CN": "对话的状态和计划已回到 {savedAt}。消息和文件保持不变。",
    "en-US": "The chat's state and plan are back at {savedAt}. Its messages and files are unchanged.",
  },
};

export interface CheckpointRequest {
  sessionId: string;
  checkpointId: string;
}

/** Takes the thread's state back to a checkpoint; its messages and files stay. */
export async function restoreCheckpoint(
  host: CorvantaBackendHost,
  request: CheckpointRequest,
): Promise<SessionResponse> {
  const { sessionId, checkpointId } = request;
  const session = host.sessions.get(sessionId);
  // Tested again when the queued call has its turn, since the thread may have been deleted while
  // it waited.
  if (!session || host.cancelledSessions.has(sessionId)) {
    return host.composeUnavailableResponse(sessionId, "The requested session is no longer available.");
  }
  // The call that queues itself has another context; the inner one carries this session's id and
  // so passes on to the work below. Without that context the inner call would queue itself again.
  if (executionContext.getStore() !== sessionId) {
    // After all other work of the session, never in the middle of it.
    return host
      .openSessionRuntime(session)
      .runExclusive(() => executionContext.run(sessionId, () => restoreCheckpoint(host, request)));
  }
  // Looked up only once the call runs exclusively, so it sees the checkpoints that earlier work of
  // the session has left.
  const checkpoint = session.checkpoints.find(({ id }) => id === checkpointId);
  if (!checkpoint) return refuse(host, session);

  applyCheckpoint(host, session, checkpoint);
  host.setContinuationFocus(sessionId);
  // Messages aren't taken back, so this can be a prompt that was sent after the checkpoint was
  // saved.
  host.signals = host.buildSignals(getLatestUserPrompt(session) ?? "");
  host.upsertRecentSession(session, nowIso());
  host.persist();
  return host.composeResponse(session);
}

function applyCheckpoint(host: CorvantaBackendHost, session: Session, checkpoint: SessionCheckpoint): void {
  const { label, summary, verificationStatus, diffPreview } = checkpoint;
  const savedAt = messageTimeLabel(checkpoint.createdAt);
  // Most checkpoints are saved in the middle of work, which doesn't come back: the thread would look busy for ever.
  const { runtimeSummary } = checkpoint;
  // A summary in one of the endStates is taken as it was saved; any other gives way to a new
  // "draft" that keeps only the verification status.
  host.runtimeSummary = endStates.includes(runtimeSummary.state)
    ? runtimeSummary
    : createRuntimeSummary("draft", { verificationStatus });
  host.executionOutline = checkpoint.executionOutline;
  const detail = `Restored checkpoint "${label}" saved at ${savedAt}.`;
  host.pushRuntimeStep("recovery", "Checkpoint restored", detail, "done");

  session.summary = summary;
  session.rewindCount += 1;
  // Any status but "passed" leaves the earlier verification summary in place.
  if (verificationStatus === "passed") session.lastVerificationSummary = `Restored verified checkpoint "${label}".`;
  const report = [
    `Restored checkpoint: ${label}`,
    `Saved at: ${savedAt}`,
    `Verification: ${verificationStatus}`,
    "",
    ...diffPreview,
  ];
  // The note has two forms: the report is fixed English with the diff preview, while this block
  // follows the language set at the time of the restore.
  const text = textReader(texts, () => host.preferences.language)("restored", { savedAt });
  const note = createMessage("system", CHECKPOINT_RESTORED, report.join("\n"), [{ kind: "markdown", text }]);
  // A new array, so a holder of the earlier list doesn't see it grow.
  session.messages = [...session.messages, note];
}

function refuse(host: CorvantaBackendHost, session: Session): Promise<SessionResponse> {
  const reason = "The requested checkpoint is no longer available.";
  return host.finalizeCommandFailure(session, "checkpoint-restore", "Restore checkpoint", "checkpoint restore", reason);
}
