import assert from "node:assert/strict";
import { setTimeout as wait } from "node:timers/promises";
import { activeStatuses } from "../../shared/session/queue/submission-rules.ts";
import type { KillableHost, ThreadView } from "./killable-host.ts";

const patienceMs = 90_000;
/** Ends a thread that goes round in circles. */
const mostPatienceMs = 900_000;

/** Returns a function that tells if a thread is stuck. One that gains messages is only slow, as on a busy machine. */
export function watchProgress(): (thread: ThreadView) => boolean {
  const begunAt = Date.now();
  let last = { count: 0, at: begunAt };
  return ({ messages }) => {
    const now = Date.now();
    if (messages.length > last.count) last = { count: messages.length, at: now };
    return now - last.at > patienceMs || now - begunAt > mostPatienceMs;
  };
}

/** Does what a user would until no prompt of the thread is open: resumes a paused turn, and allows what is asked. */
export async function carryOn(
  host: KillableHost,
  sessionId: string,
  onApproved: () => void = () => {},
): Promise<ThreadView> {
  for (const isStuck = watchProgress(); ; await wait(3)) {
    const thread = await host.ask("thread", sessionId);
    assert(thread, "The thread is lost.");
    assert(!isStuck(thread), `The thread doesn't come to an end: ${JSON.stringify(thread)}`);
    if (thread.isWorking) continue;

    const { approval, prompts } = thread;
    if (approval) {
      // A command that is allowed for the session runs without a card the second time, which is another road.
      const scope = approval.kind === "command" && Math.random() < 0.5 ? "session" : "once";
      await host.page.resolveApproval({ sessionId, approvalId: approval.id, decision: "approve", scope });
      onApproved();
    } else if (prompts.some(({ status }) => status === "paused")) await host.page.resumeSession(sessionId);
    else if (!prompts.some(({ status }) => activeStatuses.includes(status))) return thread;
  }
}
