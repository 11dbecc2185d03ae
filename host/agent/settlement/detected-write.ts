/*
 * Looks for file content in an answer and turns it into a write plan. The plan goes first to the
 * host's scoped execution, and becomes an approval request only if that gives no response. Null
 * means that nothing was staged, so the caller still has to end the turn itself.
 */
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { buildLocalActionCommand } from "../../actions/local/local-action-command.ts";
import { withSuggestionFirst } from "../../actions/outline/outline.ts";
import { detectPendingIntentFromAssistant } from "../../context/generated-save/detect.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { availableSession } from "../../sessions/state/live-session.ts";
import { writtenTurnFiles } from "../html-delivery/written-files.ts";
import { buildSideEffectPlanFromPendingIntent } from "../plans/pending-intent.ts";
import { buildGeneratedContentWriteApproval } from "../plans/write-approvals.ts";
import type { Turn } from "../turn/turn-record.ts";

/** An answer that hands over a file's content in its text, and says where it belongs, is offered as a write. */
export async function stageDetectedWrite(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId, workspacePath }: Turn,
  answer: { id: string; content: string },
): Promise<SessionResponse | null> {
  const session = availableSession(host, sessionId);
  // A turn that has written files reports them; it doesn't ask for more.
  if (writtenTurnFiles(session, turnMessageId, null).length > 0) return null;
  const intent = detectPendingIntentFromAssistant(answer, workspacePath, turnMessageId, buildLocalActionCommand);
  const plan = intent?.commandSuggestion && intent.content ? buildSideEffectPlanFromPendingIntent(intent) : null;
  // An intent without a command or without content has left the plan null, so it stops here along
  // with plans of another type.
  if (!intent || plan?.type !== "write_file") return null;

  const { suggestion, approvalRequest } = buildGeneratedContentWriteApproval(sessionId, turnMessageId, plan);
  const scoped = await host.executeScopedGeneratedPlan(session, plan, suggestion, turnMessageId);
  if (scoped) return scoped;

  host.executionOutline = withSuggestionFirst(host.executionOutline, suggestion);
  // The intent takes over the suggestion built with the approval, so that the outline and the
  // pending intent hold the same one.
  return host.requestApproval(approvalRequest, { pendingIntent: { ...intent, commandSuggestion: suggestion } });
}
