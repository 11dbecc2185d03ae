// The commands that change the thread. Each returns what to tell the user, or null where the change shows by itself.

import { isSubmissionMutable } from "../../../shared/session/queue/submission-rules.ts";
import type { Session } from "../../../shared/session/session.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { endPausedTurnForNewPrompt } from "../../sessions/admission/prompts/end-paused-turn.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { isSessionRunning } from "../../sessions/threads/running-sessions.ts";
import { textsOf } from "./texts.ts";

const isPaused = (host: CorvantaBackendHost, { id }: Session) =>
  host.userPausedSessions.has(id) || host.pausedPromptSessions.has(id);

/** The queue's own count includes a turn that waits at an approval. */
export const waitingPrompts = (host: CorvantaBackendHost, sessionId: string): number =>
  host.getSessionInbox(sessionId).snapshot().items.filter(isSubmissionMutable).length;

/** Returns why the thread's state belongs to a turn right now, or null if it is at rest. */
export function unfinishedWork(host: CorvantaBackendHost, session: Session): string | null {
  const t = textsOf(host);
  if (isPaused(host, session)) return t("stillPaused");
  if (pendingApprovalOf(host, session.id)) return t("answerApproval");
  return isSessionRunning(host, session) ? t("stillWorking") : null;
}

export async function pauseThread(host: CorvantaBackendHost, session: Session): Promise<string | null> {
  const wasPaused = isPaused(host, session);
  await host.pauseSession(session.id);
  if (!wasPaused && isPaused(host, session)) return null;
  return textsOf(host)(pendingApprovalOf(host, session.id) && !wasPaused ? "answerApproval" : "nothingToPause");
}

export async function resumeThread(host: CorvantaBackendHost, session: Session): Promise<string | null> {
  if (!isPaused(host, session))
    return textsOf(host)(pendingApprovalOf(host, session.id) ? "answerApproval" : "nothingToResume");
  await host.resumeSession(session.id);
  return null;
}

export async function rewindThread(host: CorvantaBackendHost, session: Session): Promise<string | null> {
  const [latest] = session.checkpoints;
  const obstacle = unfinishedWork(host, session);
  if (obstacle || !latest) return obstacle ?? textsOf(host)("noCheckpoint");
  await host.restoreCheckpoint({ sessionId: session.id, checkpointId: latest.id });
  return null;
}

/** Also ends a paused turn, unless prompts wait behind it, which would then start. */
export async function markThread(
  host: CorvantaBackendHost,
  session: Session,
  state: "completed" | "failed",
): Promise<string> {
  const t = textsOf(host);
  const { id } = session;
  if (waitingPrompts(host, id) > 0) return t("stillWorking");
  const hasEnded = await endPausedTurnForNewPrompt(host, id);
  const obstacle = hasEnded ? null : unfinishedWork(host, session);
  if (obstacle) return obstacle;

  const runtime = host.openSessionRuntime(session);
  const { verificationStatus } = runtime.getRuntimeSummary();
  const blockingReason = state === "failed" ? "Marked as failed by the user." : null;
  executionContext.run(id, () => host.setRuntimeSummary(state, { verificationStatus, blockingReason }));
  host.syncSessionRuntimeDraft(id, runtime);
  host.publishSessionLifecycleProjection(id, `The user marked the thread as ${state}.`, "Thread marked");
  return t(state === "failed" ? "markedFailed" : "markedCompleted");
}
