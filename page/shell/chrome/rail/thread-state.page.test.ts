/*
 * Checks the sentence, the system label and the buttons that the rail shows for a thread in a
 * given state. The tests fill the shared state and the queue projection by hand, call
 * drawThreadState once and read the drawn elements. Nothing else is rendered in between, so each
 * test also sets the rail's class that drawThreadState looks for.
 */
import { expect, test } from "vitest";
import { queue, submission, summary } from "../../../runtime/session-records.fixture.ts";
import { el } from "../../elements.ts";
import { openPage, storedSession } from "../../fake-bridge.fixture.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { drawThreadState } from "./thread-state.ts";

// The columns are lifecycle, runtime state, current phase, the text expected in the rail and the
// system label. Three rows share the lifecycle "failed", and the phase tells a cancellation or a
// refusal from a real failure.
test.each([
  ["active", "planning", "Planning", "正在处理这个任务。", "就绪"],
  ["awaiting_approval", "awaiting_approval", "Awaiting approval", "等待你的批准。", "就绪"],
  ["failed", "failed", "Cancelled", "任务已取消，可以提出新的要求。", "就绪"],
  ["failed", "failed", "Approval declined", "任务已取消，可以提出新的要求。", "就绪"],
  ["failed", "failed", "Failed", "任务失败，可以重试或调整要求。 查看原因 An English reason.", "失败"],
] as const)(
  "a thread that is %s (%s, %s) is told in one sentence",
  (lifecycleState, runtime, currentPhase, text, system) => {
    // A promise that never settles keeps the connectivity request open, so no second draw follows
    // the one under test.
    openPage({ getDiagnostics: () => new Promise(() => {}) });
    state.activeSessionId = "session";
    state.session = storedSession("session", { lifecycleState });
    // Each row has a blocking reason, but only the last one may show it, since the reason is drawn
    // for real failures alone.
    state.runtimeSummary = { ...summary(runtime), currentPhase, blockingReason: "An English reason." };
    el.harnessRail.classList.add("agent-office-active");
    drawThreadState();
    const shown = [...el.threadControls.querySelectorAll("h2, summary, p")].map(({ textContent }) => textContent);
    expect(shown.join(" ")).toBe(text);
    expect(el.threadControls.querySelector(".status-entry")?.textContent).toBe(system);
  },
);

test("a turn that a failure has cut off is paused here as in the composer: it can only be resumed", () => {
  openPage({ getDiagnostics: () => new Promise(() => {}) });
  const cutOff = submission({ status: "paused", operationId: "operation" });
  const { sessionId } = cutOff;
  state.activeSessionId = sessionId;
  // The stored lifecycle is "draft", so "paused" can only come from the queue's cut-off
  // submission.
  state.session = storedSession(sessionId, { lifecycleState: "draft" });
  sessionRuntimeProjectionStore.applyQueueSnapshot(queue(1, cutOff));
  el.harnessRail.classList.add("agent-office-active");
  drawThreadState();
  expect(el.threadControls.querySelector("h2")?.textContent).toBe("任务已暂停，可以随时继续。");
  const [pause, resume] = el.threadControls.querySelectorAll<HTMLButtonElement>("footer .icon-button");
  expect([pause?.disabled, resume?.disabled]).toEqual([true, false]);
});
