/*
 * Builds a checkpoint record from a session's present state and hands it back; adding it to the
 * session's checkpoints is left to the caller.
 */
import type { ExecutionOutline } from "../../../shared/agent/execution-outline.ts";
import type { RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session, SessionCheckpoint } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import { shortUniquePart } from "../automation/automation-task.ts";

export function createSessionCheckpoint(
  label: string,
  session: Session,
  runtimeSummary: RuntimeSummary,
  executionOutline: ExecutionOutline,
): SessionCheckpoint {
  // The preview covers the last three messages, or all of them if there are fewer. The cut at 96
  // characters applies to the text without the role in front.
  return {
    id: `checkpoint-${shortUniquePart()}`,
    label,
    summary: session.summary,
    runtimeSummary,
    executionOutline,
    createdAt: nowIso(),
    diffPreview: session.messages.slice(-3).map(({ role, content }) => `${role}: ${content.slice(0, 96)}`),
    verificationStatus: runtimeSummary.verificationStatus,
  };
}
