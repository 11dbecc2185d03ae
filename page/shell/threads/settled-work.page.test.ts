/*
 * Checks that prompts which have ended leave the page's pending list, whether a runtime event or a
 * plain refresh brings the news.
 */
import { expect, test, vi } from "vitest";
import { withPendingPrompts } from "../../conversation/turn/viewed-turns.ts";
import { event, queue, submission } from "../../runtime/session-records.fixture.ts";
import { bootstrapData, openPage, storedSession } from "../fake-bridge.fixture.ts";
import { state } from "../state.ts";
import { pendingSubmissions } from "../stores.ts";
import { refreshBootstrap } from "./bootstrap-refresh.ts";
import { refreshSettledSubmission } from "./settled-work.ts";

test("a settled prompt is read anew once and leaves the page's list", async () => {
  const sessionId = "session-1";
  const session = storedSession(sessionId);
  const getBootstrapData = vi.fn(async () => bootstrapData({ starterSession: session }));
  openPage({ getBootstrapData });
  state.session = session;
  const message = { id: "turn", role: "user", title: "", content: "", timestampLabel: "" } as const;
  pendingSubmissions.set("submission-1", sessionId, message, null, "running");

  // Names the submission and brings a queue in which it is completed; without both,
  // refreshSettledSubmission returns at once.
  const settled = event(1, { submissionId: "submission-1", queue: queue(2, submission({ status: "completed" })) });
  // The second call starts while the first still waits for the host, finds the same key under way
  // and returns, hence a single read.
  await Promise.all([refreshSettledSubmission(settled), refreshSettledSubmission(settled)]);
  expect(getBootstrapData).toHaveBeenCalledOnce();
  expect(pendingSubmissions.forSession(sessionId)).toEqual([]);
  expect(state.submitting).toBe(false);
});

test("a prompt that ended while another thread was viewed doesn't come back when its thread is rewound", async () => {
  const message = { id: "turn", role: "user", title: "", content: "", timestampLabel: "" } as const;
  const session = { ...storedSession("session-2"), messages: [message] };
  openPage({ getBootstrapData: async () => bootstrapData({ starterSession: session }) });
  state.session = session;
  // Its message has the id "turn", as in the host's record, and that match lets the refresh drop
  // it.
  pendingSubmissions.set("submission-2", session.id, message, null, "completed");
  await refreshBootstrap(true);
  // An empty list is what a rewound thread has left; a submission still pending would be added to
  // it.
  expect(withPendingPrompts([])).toEqual([]);
});
