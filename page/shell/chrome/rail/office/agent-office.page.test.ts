import { expect, test } from "vitest";
import {
  find,
  openConversation,
  prompt,
  readEntry,
  reportExecution,
  showThread,
} from "../../../../conversation/conversation.fixture.ts";
import { state } from "../../../state.ts";
import { drawAgentOffice } from "./agent-office.ts";

test.each([
  ["executing", "working", "busy"],
  ["paused", "paused", "oneStep"],
  ["cancelled", "idle", "oneStep"],
] as const)("while the turn is %s the mascot is %s, and the role of its command %s", (execution, mood, computer) => {
  openConversation();
  reportExecution({ state: execution });
  const command = readEntry(3, { status: "running", toolRef: { actionKind: "shell", target: "ls" } });
  showThread({ messages: [prompt()], taskTimeline: [readEntry(1), readEntry(2), command] });
  state.harnessCollapsed = false;
  drawAgentOffice();
  const states = [".mascot-station", "[data-role=computer]", "[data-role=file]", "[data-role=search]"];
  expect(states.map((selector) => find(selector).dataset.state)).toEqual([mood, computer, "steps", "idle"]);
});
