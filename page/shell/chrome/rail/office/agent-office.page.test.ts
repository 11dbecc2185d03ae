/*
 * Checks the mascot's mood and the state of each role as the rail shows them for the latest turn.
 * The tests put a turn together from records, draw the office into the page and read the
 * data-state attributes.
 */
import { expect, test } from "vitest";
import { approval } from "../../../../approvals/approval.fixture.ts";
import {
  find,
  openConversation,
  prompt,
  readEntry,
  reportTurn,
  showThread,
} from "../../../../conversation/conversation.fixture.ts";
import { queue, submission } from "../../../../runtime/session-records.fixture.ts";
import { state } from "../../../state.ts";
import { drawAgentOffice } from "./agent-office.ts";

// The command stays marked as running in all three cases. Once the turn is paused or cancelled, it
// must count as a plain step and no longer as work in progress.
test.each([
  [null, "working", "busy"],
  ["paused", "paused", "oneStep"],
  ["cancelled", "idle", "oneStep"],
] as const)("with a turn that ended as %s the mascot is %s, and the role of its command %s", (end, mood, computer) => {
  openConversation();
  reportTurn(end);
  const command = readEntry(3, { status: "running", toolRef: { actionKind: "shell", target: "ls" } });
  showThread({ messages: [prompt()], taskTimeline: [readEntry(1), readEntry(2), command] });
  // drawAgentOffice returns at once while the rail is collapsed.
  state.harnessCollapsed = false;
  drawAgentOffice();
  const states = [".mascot-station", "[data-role=computer]", "[data-role=file]", "[data-role=search]"];
  // Two reads give the file role the plural "steps", and search, which has none, is idle.
  expect(states.map((selector) => find(selector).dataset.state)).toEqual([mood, computer, "steps", "idle"]);
});

test("a turn that was steered and asks for an approval isn't done", () => {
  openConversation();
  showThread({ messages: [prompt()], taskTimeline: [readEntry(1)] });
  const turnMessageId = prompt().id;
  const steeringMessage = { turnMessageId, afterSequence: 1, submittedAt: "" };
  const opener = submission({ turnMessageId, status: "paused" });
  // Both submissions belong to the same turn. The completed one only steered it, so its status
  // must not make the paused turn look finished.
  state.submissionQueue = queue(1, opener, { ...opener, submissionId: "steer", status: "completed", steeringMessage });
  state.pendingApproval = approval({ sessionId: opener.sessionId, turnMessageId });
  state.harnessCollapsed = false;
  drawAgentOffice();
  expect(find(".mascot-station").dataset.state).toBe("waiting");
});
