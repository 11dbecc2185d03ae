/*
 * Feeds runtime events into handleRuntimeEvent on a page with a fake bridge and checks what
 * becomes of the thread list, the viewed session and the unread marks. What the event itself
 * carries is expected in the state at once, whereas anything that needs an answer from the host is
 * awaited with eventually. Each test sets the viewed session itself, because the path of an event
 * depends on whether its thread is the viewed one.
 */
import { expect, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { event, queue, submission, summary } from "../../runtime/session-records.fixture.ts";
import { bootstrapData, lifecycle, openPage, recentSession, storedSession } from "../fake-bridge.fixture.ts";
import { threadMeta } from "../sidebar/marks-store.ts";
import { state } from "../state.ts";
import { handleRuntimeEvent } from "./event-intake.ts";

test("the thread list follows the work in every thread, and the viewed one is read again once its work has ended", async () => {
  const recentSessions = ["viewed", "other"].map((id) => recentSession(id, { lifecycleState: "draft" }));
  const answered = storedSession("viewed", { title: "Answered" });
  openPage({ getBootstrapData: async () => bootstrapData({ recentSessions, starterSession: answered }) });
  state.bootstrap = bootstrapData({ recentSessions });
  state.session = storedSession("viewed");
  const states = () => state.bootstrap!.recentSessions.map(({ lifecycleState }) => lifecycleState);

  // An event of a thread that isn't viewed still changes that thread's entry, from draft to
  // active, and leaves the viewed one a draft.
  handleRuntimeEvent(event(1, { sessionId: "other", sessionProjection: lifecycle("other", 1) }));
  expect(states()).toEqual(["draft", "active"]);

  const settled = { ...queue(2, submission({ status: "completed" })), sessionId: "viewed" };
  const over = { lifecycleState: "completed", runtimeSummary: summary("completed"), terminal: true } as const;
  handleRuntimeEvent(
    event(1, {
      sessionId: "viewed",
      submissionId: "submission-1",
      queue: settled,
      sessionProjection: lifecycle("viewed", 1, over),
    }),
  );
  // The lifecycle comes with the event and is there synchronously. The new title is only in the
  // host's answer, so the next line has to wait for it.
  expect(states()).toEqual(["completed", "active"]);
  await eventually(() => expect(state.session?.title).toBe("Answered"));
});

test("a thread that the host has started by itself appears in the list, for which it is asked once", async () => {
  const getBootstrapData = vi.fn(async () => bootstrapData({ recentSessions: [recentSession("started")] }));
  openPage({ getBootstrapData });
  state.bootstrap = bootstrapData();
  state.session = storedSession("viewed");
  // Both events arrive before the host has answered. The second finds the id among those looked up
  // already and asks nothing.
  for (const number of [1, 2]) handleRuntimeEvent(event(number, { sessionId: "started" }));
  await eventually(() => expect(state.bootstrap!.recentSessions).toMatchObject([{ id: "started" }]));
  expect(getBootstrapData).toHaveBeenCalledOnce();
});

test("a thread in the background whose work was cut off is marked, and one that the user paused isn't", () => {
  // A promise that never settles keeps any refresh from finishing, so the marks come from the
  // events alone.
  openPage({ getBootstrapData: () => new Promise(() => {}) });
  state.session = storedSession("viewed");
  for (const userPaused of [true, false]) {
    const sessionId = `paused-by-user-${userPaused}`;
    const halted = { ...queue(2, submission({ status: "paused" })), sessionId };
    const sessionProjection = lifecycle(sessionId, 1, { lifecycleState: "paused", userPaused });
    handleRuntimeEvent(
      event(1, {
        sessionId,
        submissionId: "submission-1",
        queue: halted,
        sessionProjection,
        runtimeSummary: summary("draft"),
        step: { ...event(1).step, status: "done" },
      }),
    );
    // With userPaused true the thread stays unmarked, with false it becomes unread. A thread
    // without a mark may have no unread field, hence the fallback.
    expect(threadMeta(sessionId).unread ?? false).toBe(!userPaused);
  }
});
