/*
 * Runs one prompt as a turn without putting it in the session's queue. The session is found or
 * created, its route is frozen and its workspace context set; the turn then runs under an owner
 * context of its own, as an interruptible task, inside the runtime's exclusive section. From there
 * it is filed in `directPromptTurns`, where the code that ends a paused turn for a new prompt can
 * take it out. The closing block settles the turn only while that entry is still its own and
 * neither a pause nor an approval holds it, so a waiting turn outlives this call.
 */
import { randomUUID } from "node:crypto";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { createEmptyWorkspaceContext } from "../../../context/workspace/workspace-context.ts";
import { executionAbortContext, executionOwnerContext } from "../../../core/call-contexts.ts";
import { buildProjectSummary } from "../../../core/records/project-summary.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { SessionExecutionRuntime } from "../../runtime/session-runtime.ts";
import { pendingApprovalOf } from "../../settlement/pending-approval.ts";
import { endOfWork, recordTurnEnd, takeUpTurn } from "../../settlement/turn-ends.ts";
import { newOperationId, newTurnId, type PromptSubmission, type TurnOptions } from "../agent-turn.ts";
import { runSessionOperation } from "../session-operation.ts";
import { runInterruptibleSessionTask } from "../session-tasks.ts";

/**
 * `operationId` is left out because `submitPrompt` makes a new one on each call, and its cleanup
 * depends on that id being its own.
 */
export type DirectPromptOptions = Partial<Omit<TurnOptions, "operationId">>;

/** Runs a turn at once, beside the queue, and answers with the session as the turn leaves it. */
export async function submitPrompt(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  options: DirectPromptOptions = {},
): Promise<SessionResponse> {
  host.assertVelmoraLlmRoute();
  const requestedId = submission.sessionId.trim();
  const expertContext = host.validateExpertSelection(submission.expertContext ?? expertOfTurn(host, submission));
  // A blank id means the active session or a new draft. A named session never falls back to
  // another one: if it is unknown or cancelled, the caller gets the unavailable response.
  const session = requestedId ? availableSession(host, requestedId) : activeOrNewSession(host);
  if (!session) {
    return host.composeUnavailableResponse(requestedId || null, "The requested session is no longer available.");
  }
  // An answer to an open approval goes on with that intent, so it returns before a route is frozen
  // or a turn is filed.
  if (host.isPendingApprovalReply(session, submission)) {
    return host.handlePendingIntentContinuation(session.id, submission.prompt);
  }
  // Only a session that the caller didn't name takes on the ambient project's folder, and only if
  // it has none yet.
  if (!requestedId && !session.workspacePath) session.workspacePath = host.ambientActiveProject.path;

  const sessionId = session.id;
  // A turn that another session's work asks for must not take the user's view along.
  const focusedId = executionAbortContext.getStore() ? host.activeSessionId : null;
  const runtime = host.ensureSessionRuntime(sessionId);
  const frozenRoute = submission.frozenRoute ?? host.resolveFrozenProviderRoute(sessionId);
  host.frozenRouteBySession.set(sessionId, frozenRoute);
  prepareWorkspace(host, runtime, session);

  const submissionId = options.submissionId ?? `submission-${randomUUID()}`;
  // An internal turn keeps the message id of the turn it goes on with, ahead of one from the
  // options; a new id is the last resort.
  const turnMessageId = submission.internalTurn?.turnMessageId ?? options.turnMessageId ?? newTurnId();
  const operationId = newOperationId();
  const checkpoint = options.resumeCheckpoint;
  // The checkpoint is stored again under the new operation, counting from 1: one that stood at
  // revision 7 under an earlier operation becomes revision 1 of this one.
  const resumeCheckpoint = checkpoint && host.persistToolLoopCheckpoint({ ...checkpoint, operationId, revision: 1 });
  const prompt = { ...submission, sessionId, expertContext, frozenRoute };
  const operation = { sessionId, submissionId, operationId, frozenRoute };
  try {
    // A piece of work of its own, also when a timer asked for it: no other may write into its turn.
    return await executionOwnerContext.run({}, runInterruptibleSessionTask<SessionResponse>, host, sessionId, () =>
      runtime.runExclusive(() =>
        runSessionOperation(host, operation, () => {
          // The filed submission is a deep copy, so later changes to `prompt` don't reach it.
          // Filing happens inside the exclusive callback, not when the call is made.
          const turn = { submission: structuredClone(prompt), submissionId, operationId, turnMessageId };
          host.directPromptTurns.set(sessionId, turn);
          takeUpTurn(host, sessionId, turnMessageId);
          const resumed = resumeCheckpoint && { resumeCheckpoint };
          return host.runTurn(prompt, { submissionId, operationId, turnMessageId, ...resumed });
        }),
      ),
    );
  } finally {
    const isPaused = host.userPausedSessions.has(sessionId) || host.pausedPromptSessions.has(sessionId);
    const isKept = isPaused || pendingApprovalOf(host, sessionId) !== null;
    // False when the turn was never filed, when a new prompt has removed the entry, or when a
    // later turn has put its own there. In these cases the end of the turn is not this call's to
    // record.
    const isOwn = host.directPromptTurns.get(sessionId)?.operationId === operationId;
    if (isOwn && !isKept) {
      host.directPromptTurns.delete(sessionId);
      host.endDeck(sessionId, turnMessageId);
      recordTurnEnd(host, sessionId, endOfWork(runtime.getRuntimeSummary()));
    }
    if (focusedId && host.sessions.has(focusedId)) host.activeSessionId = focusedId;
    // No submission settles for such a turn, and its last event came while it still held the session.
    if (!options.submissionId && !submission.internalTurn && host.sessions.has(sessionId)) {
      host.publishSessionLifecycleProjection(sessionId, "The turn has released the session.", "Turn ended");
    }
  }
}

/** The expert with whom the user began the turn that the host goes on with. */
function expertOfTurn(host: CorvantaBackendHost, { sessionId, internalTurn }: PromptSubmission) {
  const messages = internalTurn && host.sessions.get(sessionId.trim())?.messages;
  return messages?.find(({ id, role }) => id === internalTurn?.turnMessageId && role === "user")?.expertContext;
}

function availableSession(host: CorvantaBackendHost, sessionId: string): Session | undefined {
  return host.cancelledSessions.has(sessionId) ? undefined : host.sessions.get(sessionId);
}

function activeOrNewSession(host: CorvantaBackendHost): Session | undefined {
  // A draft is created when the active session can't be found in the map, not only when none is
  // active.
  return host.sessions.get(host.activeSessionId ?? "") ?? host.createSessionDraft();
}

function prepareWorkspace(
  host: CorvantaBackendHost,
  runtime: SessionExecutionRuntime,
  { workspacePath, pendingIntent }: Session,
): void {
  const project = buildProjectSummary(workspacePath);
  const context = runtime.getWorkspaceContext() ?? createEmptyWorkspaceContext();
  runtime.setOwnerContext({ workspacePath, projectPath: workspacePath, project });
  // A session with a pending intent gets the fresh owner context but keeps its execution outline,
  // which the general one below would replace.
  if (pendingIntent) return;
  runtime.setExecutionOutline(
    host.deriveExecutionOutline(project, context, "Prepare a task for this session workspace."),
  );
}
