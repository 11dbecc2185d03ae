/*
 * Carries one skill id through everything that an activation leaves behind: a runtime step, a
 * finished automation task, a system message, a memory receipt and an activity entry. All their
 * texts come from a single describeSkillExecution call, so they agree with each other. The message
 * is created before the receipt, which refers to its id. The response is built last, after the
 * host's fields have changed.
 */
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { buildStructuredReceiptFromSkillExecution } from "../../context/receipts/receipt-builders.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { createMessage, getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread, saveAndRespond } from "../../permissions/approvals/thread-updates.ts";
import { touchSkillUsage } from "../registry/skill-entries.ts";
import { describeSkillExecution } from "./activation-texts.ts";

const MAX_ACTIVITY_ENTRIES = 12;

/** Activates a built-in skill in the active session, without a turn. */
export function runSkillExecution(
  host: CorvantaBackendHost,
  { skillId }: { skillId: string },
): Promise<SessionResponse> {
  // An active id that is missing, or that names no session, leads to a new draft instead of a
  // failure.
  const session = host.sessions.get(host.activeSessionId ?? "") ?? host.createSessionDraft();
  return executionContext.run(session.id, () => {
    // Trimming matters because queueFollowUp compares ids exactly; an id of nothing but spaces
    // becomes the skill creator's.
    activate(host, skillId.trim() || "skill-creator", session);
    return saveAndRespond(host, session.id);
  });
}

function activate(host: CorvantaBackendHost, skillId: string, session: Session): void {
  const { title, detail, summary, message: text } = describeSkillExecution(host, skillId, session);
  queueFollowUp(host, skillId);
  host.pushRuntimeStep("runtime", `Skill executed: ${title}`, detail, "done");
  host.enqueueAutomationTask("skill-run", `Skill execution: ${title}`, detail, "done");

  const message = createMessage("system", `Skill: ${title}`, text);
  changeThread(host, session.id, { summary }, message);
  host.workspaceMemory.append(
    buildStructuredReceiptFromSkillExecution({
      sessionId: session.id,
      workspacePath: session.workspacePath || host.ambientActiveProject.path,
      skillId,
      messageId: message.id,
      title,
      summary,
      detail,
      createdAt: nowIso(),
    }),
  );

  const entry = { id: timedId("skill"), title: `Skill runtime: ${title}`, detail, status: "done" as const };
  // The newest entry stands first, so the cut drops the oldest: with 12 entries present, a new one
  // pushes out the last.
  host.activity = [entry, ...host.activity].slice(0, MAX_ACTIVITY_ENTRIES);
  host.skillRegistry = touchSkillUsage(host.skillRegistry, skillId);
  host.signals = host.buildSignals(getLatestUserPrompt(session) ?? "");
}

function queueFollowUp(host: CorvantaBackendHost, skillId: string): void {
  if (skillId === "recovery-toolkit") host.queueRepairLoop("Recovery toolkit skill requested.");
  if (skillId === "verification-agent") {
    const detail = "Verification agent skill queued a follow-up verification pass.";
    // Passes no status, whereas the activation's own record is entered as "done": this pass is
    // still to come.
    host.enqueueAutomationTask("verification", "Verification agent follow-up", detail);
  }
}
