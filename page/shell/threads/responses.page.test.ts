/*
 * Feeds applyResponse with responses that belong to another thread or are older than what the page
 * knows, and checks which side wins. The state is built up first by an earlier response or by
 * direct merges, so that the later response has something to overwrite.
 */
import { expect, test } from "vitest";
import { prompt } from "../../conversation/conversation.fixture.ts";
import { moment, summary } from "../../runtime/session-records.fixture.ts";
import { toolEntry } from "../../runtime/timeline/timeline-records.fixture.ts";
import { action } from "../../runtime/turn/turn-records.fixture.ts";
import {
  bootstrapData,
  lifecycle,
  openPage,
  recentSession,
  sessionResponse,
  storedSession,
} from "../fake-bridge.fixture.ts";
import { state } from "../state.ts";
import { mergeTaskTimelineEntry } from "../turns/stream/timeline.ts";
import { applyResponse } from "./responses.ts";

test("a response of another thread reaches the sidebar and leaves the view alone", () => {
  openPage({});
  const viewed = storedSession("viewed");
  state.session = viewed;
  state.bootstrap = bootstrapData({ recentSessions: [recentSession("other")] });
  const response = sessionResponse(storedSession("other"), { sessionLifecycleProjection: lifecycle("other", 1) });

  expect(applyResponse(response)).toBe(false);
  // The same object, not an equal one: the viewed session hasn't been touched, while the list
  // entry below has changed.
  expect(state.session).toBe(viewed);
  expect(state.bootstrap.recentSessions).toMatchObject([{ lifecycleState: "active", isRunning: true }]);
  expect(applyResponse(response, { allowSessionChange: true })).toBe(true);
  expect(state.session.id).toBe("other");
});

test("what the page has heard since wins over a response that was on its way", () => {
  openPage({});
  const session = storedSession("late");
  applyResponse(sessionResponse(session, { sessionLifecycleProjection: lifecycle("late", 5) }));
  // Carries 4 where the store has already taken 5, so its "completed" loses and the thread stays
  // the one at work.
  applyResponse(
    sessionResponse(session, {
      runtimeSummary: summary("completed"),
      sessionLifecycleProjection: lifecycle("late", 4),
    }),
  );
  expect(state.runtimeSummary?.state).toBe("executing");
  expect(state.operationSessionId).toBe("late");
});

test("a response that was on its way neither runs a command again nor forgets one", () => {
  openPage({});
  const { id: turnMessageId } = prompt();
  const run = toolEntry({ turnMessageId, status: "running" });
  const running = action({ turnMessageId, status: "running", finishedAt: null });
  const late = storedSession("late", {
    messages: [prompt()],
    taskTimeline: [run],
    toolActionResults: [running],
  });
  applyResponse(sessionResponse(late));
  // Revision 2 ends the command on the page, while the response applied again below still calls it
  // running.
  mergeTaskTimelineEntry({ ...run, revision: 2, status: "completed" });
  // The response knows nothing of this second entry, so replacing the timeline with the response's
  // own would drop it.
  mergeTaskTimelineEntry(toolEntry({ turnMessageId, sequence: 2 }));
  const ended = action({ turnMessageId });
  const next = action({ turnMessageId, actionId: "action-2", finishedAt: moment(10) });
  // `ended` is the finished form of the action that the response has as running, and `next` is
  // unknown to the response. Both have to survive, in this order.
  state.toolActionResults = [next, ended];
  applyResponse(sessionResponse(late));
  expect(state.taskTimeline.map(({ status }) => status)).toEqual(["completed", "completed"]);
  expect(state.toolActionResults).toEqual([next, ended]);
  // What was heard belongs to its thread: another thread starts with its own empty timeline.
  applyResponse(sessionResponse(storedSession("other")), { allowSessionChange: true });
  expect(state.taskTimeline).toEqual([]);
});
