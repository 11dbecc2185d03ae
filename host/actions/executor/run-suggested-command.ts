// Runs a command of the session's outline by its id, or asks for it first.

import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import type { SuggestedCommandRequest } from "../../../shared/approvals/approval-answers.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread, suggestFirst } from "../../permissions/approvals/thread-updates.ts";
import { commandRequiresApproval } from "../../permissions/commands/guarded-commands.ts";
import { approvalRequiredText, buildCommandApproval } from "../../permissions/staging/command-approval.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { runInterruptibleSessionTask } from "../../sessions/admission/session-tasks.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { createSessionCheckpoint } from "../../sessions/threads/session-checkpoint.ts";
import { nativeReadTargets } from "../local/command-kinds.ts";
import { logPhoneCommand } from "../run/phone-commands.ts";
import { refreshPanels } from "./execution-history.ts";
import type { CommandExecutionOptions } from "./execution-options.ts";
import { endUnverifiedRun } from "./runtime-summary-after-run.ts";

/**
 * `approved` counts only where `commandPermission` gives no decision. Where it gives "ask",
 * `runOrAsk` looks for a valid ticket and ignores this flag.
 */
export interface RunSuggestedCommandRequest extends SuggestedCommandRequest {
  /** The caller holds the user's approval. A terminal command needs its ticket all the same. */
  approved?: boolean;
}

/**
 * The newest come first, so a ninth checkpoint pushes out the oldest.
 */
const MAX_CHECKPOINTS = 8;

/** A click in the page: the command runs after the session's other work, and the stop button reaches it. */
export async function runCommandForPage(
  host: CorvantaBackendHost,
  request: SuggestedCommandRequest,
): Promise<SessionResponse> {
  // An unknown session id starts nothing: the page gets the current state back.
  const session = sessionOf(host, request);
  if (!session) return currentResponse(host, request.sessionId);
  const { id: sessionId } = session;
  // A click doesn't resume a paused session. The command isn't queued for later either.
  if (host.userPausedSessions.has(sessionId)) return currentResponse(host, sessionId);
  try {
    // The resolved id is put into the request. A request without one could otherwise find another
    // active session by the time its turn comes.
    return await runInterruptibleSessionTask(host, sessionId, () =>
      host.openSessionRuntime(session).runExclusive(() => runAndAnnounceEnd(host, { ...request, sessionId })),
    );
  } catch (error) {
    // Once the user has paused the session, an error is taken as the effect of the stop and the
    // page gets the current state. Any other error goes on to the caller.
    if (!host.userPausedSessions.has(sessionId)) throw error;
    return currentResponse(host, sessionId);
  }
}

/** The summary changes after the run's last event, and the page takes a newer one only with a newer event. */
async function runAndAnnounceEnd(
  host: CorvantaBackendHost,
  request: SuggestedCommandRequest & { sessionId: string },
): Promise<SessionResponse> {
  const response = await runSuggestedCommand(host, request);
  // A response with a pending approval hasn't ended anything, and a removed session has no summary
  // left to change.
  if (response.pendingApproval || !host.sessions.has(request.sessionId)) return response;
  return executionContext.run(request.sessionId, () => {
    // The summary is settled before the step is pushed, so that the step names the phase that the
    // page will show.
    const ended = endUnverifiedRun(host, response);
    const { state, currentPhase } = ended.runtimeSummary;
    host.pushRuntimeStep("runtime", "Command settled", currentPhase, state === "failed" ? "failed" : "done");
    return ended;
  });
}

/**
 * For callers that already have their place in the session's work: unlike `runCommandForPage`, it
 * neither queues the command nor handles a pause. Once the session is free of a pending approval,
 * a checkpoint is made, even if the command then fails or has to ask.
 */
export async function runSuggestedCommand(
  host: CorvantaBackendHost,
  request: RunSuggestedCommandRequest,
  options: CommandExecutionOptions = {},
): Promise<SessionResponse> {
  const session = sessionOf(host, request);
  if (!session) return currentResponse(host, request.sessionId);
  // A turn depends on the approval that waits, and a session has only one.
  if (pendingApprovalOf(host, session.id)) return currentResponse(host, session.id);
  host.openSessionRuntime(session);
  return executionContext.run(session.id, () =>
    runOrAsk(host, pushSessionCheckpoint(host, session, "Before command execution"), request, options),
  );
}

function sessionOf(host: CorvantaBackendHost, { sessionId }: SuggestedCommandRequest): Session | undefined {
  if (sessionId) return host.sessions.get(sessionId);
  // Only a request without an id gets here. It takes the active session, or a new draft when there
  // is none.
  return host.sessions.get(host.activeSessionId ?? "") ?? host.createSessionDraft();
}

/**
 * Notes the session's state under a label before something changes it. Callers must go on with the
 * returned session, as the one they passed in lacks the new checkpoint.
 */
export function pushSessionCheckpoint(host: CorvantaBackendHost, session: Session, label: string): Session {
  const { id } = session;
  const live = requireSession(host, id);
  // The summary and the outline are read from the host and not from the session, so they are read
  // within the context of this session's id.
  const checkpoint = executionContext.run(id, () =>
    createSessionCheckpoint(label, live, host.runtimeSummary, host.executionOutline),
  );
  // With eight checkpoints kept, adding one makes nine, and the slice drops the last.
  changeThread(host, id, { checkpoints: [checkpoint, ...live.checkpoints].slice(0, MAX_CHECKPOINTS) });
  return requireSession(host, id);
}

/**
 * Ends in one of three ways: a recorded failure, a run, or a question to the user. The order
 * matters, since a denied command must fail before anything asks for it.
 */
function runOrAsk(
  host: CorvantaBackendHost,
  session: Session,
  { commandId, approved = false }: RunSuggestedCommandRequest,
  options: CommandExecutionOptions,
): Promise<SessionResponse> {
  const suggestion = findSuggestion(host, session, commandId);
  const intent = suggestion ? host.captureCommandPendingIntent(session, suggestion) : null;
  // The defaults serve a command that wasn't found, so that its failure still has a label and a
  // text to show.
  const { label = "Suggested command", command = "Unavailable" } = suggestion ?? {};
  const fail = (reason: string) => host.finalizeCommandFailure(session, commandId, label, command, reason, intent);
  // Without a workspace, a command that can't be found gets this message too, as choosing a
  // workspace is the first thing to do.
  if (!session.workspacePath && (!suggestion || commandNeedsWorkspace(suggestion))) {
    return fail("No workspace selected. Pick a workspace before running a command.");
  }
  if (!suggestion) return fail("The requested command is no longer available for the current runbook.");
  if (approved) logPhoneCommand(host, "approval_accepted", session.id, suggestion);

  const permission = host.commandPermission(session, suggestion);
  if (permission?.decision === "deny") return fail(permission.reason);
  const isGuarded = commandRequiresApproval(command);
  // A decision of `commandPermission` settles the matter alone: "allow" runs even a guarded
  // command, and "ask" needs a ticket. Without a decision, `approved` or full file access is
  // enough, and otherwise a guarded command or one marked "approval_required" asks.
  const needsApproval = permission
    ? permission.decision === "ask" && !host.validCommandApprovalTicket(session, suggestion)
    : !approved &&
      !host.fullAccessNativeFileAllowed(session, suggestion) &&
      (suggestion.permissionLevel === "approval_required" || isGuarded);
  if (!needsApproval) return host.executeSuggestedCommandInternal(session, suggestion, options);

  // The rules changed after the user's answer: the same approval is asked again, with the turn that waits for it.
  if (host.approvalContinuationsBySession.get(session.id)?.commandId === commandId) {
    return Promise.resolve(host.requestCommandPermissionApproval(session, suggestion, options.turnMessageId));
  }
  suggestFirst(host, suggestion);
  logPhoneCommand(host, "approval_requested", session.id, suggestion);
  refreshPanels(host, session.id);
  // A click in the page brings no turn, so `turnMessageId` is undefined here. `prepareRun` then
  // finds one by its own fallbacks.
  const approval = { ...buildCommandApproval(session.id, suggestion), turnMessageId: options.turnMessageId };
  if (isGuarded) approval.permissionLabel = "Guarded command approval";
  return host.requestApproval(approval, { text: approvalRequiredText(suggestion) });
}

function findSuggestion(host: CorvantaBackendHost, session: Session, commandId: string): CommandSuggestion | null {
  // The approval being continued is looked at before any outline, and only if it is for this very
  // command.
  const continuing = host.approvalContinuationsBySession.get(session.id);
  // The outline may have been rebuilt while the approval waited.
  if (continuing?.commandId === commandId) return host.approvalCommandSuggestion(continuing, session);
  // The ambient outline is used for the active session alone. For another one, the same id could
  // otherwise pick a command of the wrong session.
  const ambient = session.id === host.activeSessionId ? host.ambientExecutionOutline : null;
  const outline = host.sessionRuntimeRegistry.get(session.id)?.getExecutionOutline() ?? ambient;
  return outline?.suggestedCommands.find(({ id }) => id === commandId) ?? null;
}

/** The host's own actions and readers name their paths in full. */
function commandNeedsWorkspace(suggestion: CommandSuggestion): boolean {
  // One of the three is enough to do without a workspace: being the host's own action, having a
  // working directory, or reading named files.
  const { executable, workingDirectory } = suggestion;
  return executable !== HOST_NATIVE_EXECUTABLE && !workingDirectory && nativeReadTargets(suggestion).length === 0;
}
