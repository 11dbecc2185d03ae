/*
 * Changes a pending WeCom authorization wait in place. updateWaitPayload merges new members into
 * the wait's authorization and hands the whole approval to updateWait. That makes it the host's
 * pending approval before the draft is synced, then appends an event, schedules a save and
 * publishes the session's state.
 */
import { randomUUID } from "node:crypto";
import type { WecomAuthorizationApproval } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import { tryAppendSessionEvent } from "../../../sessions/state/session-events.ts";
import { pendingWait } from "../turn/held-calls.ts";

type Change = "update" | "link" | "connected";

/** Replaces the session's wait under the same id, without a message or a timer of its own. */
export function updateWait(host: Host, approval: ApprovalRequest, change: Change): void {
  const { sessionId } = approval;
  const runtime = host.openSessionRuntime(requireSession(host, sessionId));
  executionContext.run(sessionId, () => {
    host.pendingApproval = approval;
    host.syncSessionRuntimeDraft(sessionId, runtime);
    const mutationId = `wecom-authorization-${change}:${randomUUID()}`;
    tryAppendSessionEvent(host, sessionId, "approval.requested", mutationId, { approval });
    host.schedulePersist();
    host.publishSessionLifecycleProjection(sessionId, change === "link" ? "等待用户扫码授权" : "等待用户授权");
  });
}

export function updateWaitPayload(
  host: Host,
  sessionId: string,
  members: Partial<WecomAuthorizationApproval>,
  change: Change,
): void {
  const wait = pendingWait(host, sessionId);
  // A session with no pending wait, or one without an authorization part, is left as it is.
  if (!wait?.wecomAuthorization) return;
  // The merge is shallow: passing only `authorizationUrl` keeps `verificationOnly` and the rest,
  // but a member passed as undefined overwrites the old value.
  updateWait(host, { ...wait, wecomAuthorization: { ...wait.wecomAuthorization, ...members } }, change);
}
