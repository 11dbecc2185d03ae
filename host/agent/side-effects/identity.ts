import { hash } from "node:crypto";
import { canonicalDigest } from "../../core/canonical-digest.ts";
import type { FilesystemActionPlan } from "./filesystem-action-plan.ts";

export interface SideEffectIdentity {
  /** The action within its scope: the same plans in another turn are another action. */
  actionId: string;
  /** What the action does, whoever does it. */
  fingerprint: string;
}

/** The scope within which equal plans count as one action: the turn where there is one, else what led to the run. */
export function sideEffectContextId(run: {
  turnMessageId?: string | null;
  approvalId?: string | null;
  pendingIntentId?: string | null;
  suggestionId: string;
}): string {
  if (run.turnMessageId?.trim()) return `turn:${run.turnMessageId}`;
  if (run.approvalId?.trim()) return `approval:${run.approvalId}`;
  return run.pendingIntentId ? `pending-intent:${run.pendingIntentId}` : `command:${run.suggestionId}`;
}

export function durableSideEffectIdentity(
  sessionId: string,
  contextId: string,
  plans: readonly FilesystemActionPlan[],
): SideEffectIdentity {
  const fingerprint = canonicalDigest(plans);
  const digest = hash("sha256", [sessionId, contextId, fingerprint].join("\0"));
  return { actionId: `side-effect-${digest.slice(0, 24)}`, fingerprint };
}
