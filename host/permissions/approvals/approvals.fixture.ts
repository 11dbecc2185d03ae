/*
 * Gives tests short forms of tool calls for a script, and a running scripted host on which they
 * act as the user. A test starts the thread, sets rules or a mode if it needs them, lets a
 * scripted call raise an approval, answers it and then looks at the files. All helpers share the
 * one host and workspace of that thread.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { ApprovalResolutionRequest } from "../../../shared/approvals/approval-answers.ts";
import { calling, type ScriptedHostOptions, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";

export const running = (command: string) => calling("run_command", { command });
export const write = (path: string, content: string) => ({ name: "write_file", input: { path, content } });
export const edit = (path: string, from: string, to: string) => ({
  name: "edit_file",
  input: { path, old_string: from, new_string: to },
});

type Rules = Partial<Record<"deny" | "ask" | "allow", string[]>>;

/** A scripted thread with the user's side of approvals: answers, rules and a look at the files. */
export async function startThread(options?: ScriptedHostOptions) {
  const thread = await startScriptedHost(options);
  const { sessionId, workspace } = thread;
  // Needs an open approval and throws without one. It approves unless told otherwise: `{ decision:
  // "reject" }` overrides the default.
  const answer = (answered: Partial<ApprovalResolutionRequest> = {}) =>
    thread.host.resolveApproval({ sessionId, approvalId: thread.approval()!.id, decision: "approve", ...answered });
  return Object.assign(thread, {
    /** Returns as soon as the host responds, which may be before the action has ended. */
    respond: answer,
    // Waits until the thread has rested, so that a test can check the outcome right after it.
    async approve(answered?: Partial<ApprovalResolutionRequest>) {
      await answer(answered);
      await thread.rested();
    },
    file: (path: string) => (existsSync(join(workspace, path)) ? readFileSync(join(workspace, path), "utf8") : null),
    takenSlots: () => thread.host.inferenceScheduler.snapshot().activeSlots,
    setRules(section: "commands" | "files", rules: Rules) {
      // The revision is read anew for each change, so several changes in a row each name the
      // current one.
      const expectedRevision = thread.host.securityCenterSettings.revision;
      thread.host.updateSecurityCenterSettings({
        expectedRevision,
        [section]: { deny: [], ask: [], allow: [], ...rules },
      });
    },
    setMode(mode: "auto" | "default") {
      const expectedRevision = thread.host.permissionAccess.revision;
      thread.host.updatePermissionAccess({
        action: "set_mode",
        scope: "global",
        mode,
        confirm: true,
        expectedRevision,
      });
    },
  });
}
