import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { StreamHold } from "../events/streams/pause-buffer.ts";

/** The user has stopped the session: from the request on until the session goes on. */
export interface UserPauseRecord extends StreamHold {
  /** The running turn has ended; until then it is being stopped. */
  confirmed: boolean;
  /** Fulfilled when the stopping is over, whatever came of it. */
  readonly stopped: Promise<void>;
  /** What ran, or waited for an approval, when the pause began. */
  readonly submissionId: string | null;
  readonly operationId: string | null;
  /** Each is told whether the session goes on. */
  readonly waiters: Set<(goesOn: boolean) => void>;
}

type PausedWork = Pick<UserPauseRecord, "submissionId" | "operationId">;

/** A pause that stops a turn; without a turn to stop it is confirmed at once. */
export function createUserPause({ submissionId, operationId }: PausedWork, stopped?: Promise<void>): UserPauseRecord {
  return {
    confirmed: !stopped,
    stopped: stopped ?? Promise.resolve(),
    submissionId,
    operationId,
    flushing: false,
    streams: [],
    waiters: new Set(),
  };
}

export function isUserPauseConfirmed(host: CorvantaBackendHost, sessionId: string): boolean {
  return host.userPausedSessions.get(sessionId)?.confirmed === true;
}

/** What a session shows instead of its own summary while the user pauses it. */
export function userPauseSummary(host: CorvantaBackendHost, sessionId: string): RuntimeSummary | null {
  const pause = host.userPausedSessions.get(sessionId);
  if (!pause) return null;
  return pause.confirmed
    ? createRuntimeSummary("draft", {
        currentPhase: "Paused",
        nextStep: "Resume the task when ready.",
        blockingReason: "Paused by the user.",
      })
    : createRuntimeSummary("executing", {
        currentPhase: "Stopping",
        nextStep: "Wait for the current turn to exit.",
      });
}

/** Sends what was streamed since the pause began. */
export function flushUserPauseStreams(host: CorvantaBackendHost, sessionId: string): void {
  const pause = host.userPausedSessions.get(sessionId);
  if (!pause) return;
  pause.flushing = true;
  try {
    for (const held of pause.streams.splice(0)) {
      if (held.kind === "assistant") host.emitAssistantDelta(sessionId, held.delta, held.agentRole);
      else host.emitToolArgsDelta(sessionId, held.delta, held.agentRole);
    }
  } finally {
    pause.flushing = false;
  }
}

/** Ends the session's pause, if there is one. A session that doesn't go on is one that ends itself: nothing of it resumes. */
export function releaseUserPause(host: CorvantaBackendHost, sessionId: string, goesOn: boolean): boolean {
  const pause = host.userPausedSessions.get(sessionId);
  if (!pause) return false;
  if (goesOn) flushUserPauseStreams(host, sessionId);
  host.userPausedSessions.delete(sessionId);
  for (const tell of pause.waiters) tell(goesOn);
  return true;
}

/** To be awaited before a turn starts anything new; fails when the turn or the session is to end instead. */
export async function waitForSessionResume(host: CorvantaBackendHost, sessionId: string): Promise<void> {
  const signal = executionAbortContext.getStore();
  for (let pause = host.userPausedSessions.get(sessionId); pause; pause = host.userPausedSessions.get(sessionId)) {
    signal?.throwIfAborted();
    const { promise: released, resolve: tell, reject } = Promise.withResolvers<boolean>();
    const stop = () => reject(signal?.reason);
    pause.waiters.add(tell);
    signal?.addEventListener("abort", stop, { once: true });
    try {
      if (!(await released)) throw new Error("The requested session is no longer available.");
    } finally {
      pause.waiters.delete(tell);
      signal?.removeEventListener("abort", stop);
    }
  }
}

/**
 * Takes up the pauses of the last run. To be called before any prompt is dispatched, else the prompts behind a turn that
 * the user had stopped would run by themselves.
 */
export function restoreUserPauses(host: CorvantaBackendHost): void {
  for (const sessionId of host.sessions.keys()) {
    const runtime = host.sessionRuntimeRegistry.get(sessionId)?.snapshot();
    if (runtime?.pauseReason !== "user_pause") continue;
    const { pauseSubmissionId: submissionId, pauseOperationId: operationId } = runtime;
    const isStillPaused = !submissionId || host.getSessionInbox(sessionId).get(submissionId)?.status === "paused";
    if (isStillPaused) host.userPausedSessions.set(sessionId, createUserPause({ submissionId, operationId }));
  }
}
