/*
 * Checks how the records of one turn become timeline items, and how those items become waterfall
 * nodes. Input lists are given newest first, as the falling times of the steps show, while the
 * expected output runs oldest first. The first group compares items as short strings; the second
 * compares nodes by part of their fields, so fields that aren't named there may change without a
 * failure.
 */
import { describe, expect, it } from "vitest";
import { moment, turnMessageId } from "../../session-records.fixture.ts";
import { action, run, step } from "../turn-records.fixture.ts";
import { type TurnTimelineInput, timelineItemsForTurn } from "./timeline-items.ts";
import { waterfallNodesForTurn } from "./waterfall-nodes.ts";

/**
 * An empty turn that each test fills with just the lists it is about.
 */
const turnOf = (changes: Partial<TurnTimelineInput>): TurnTimelineInput => ({
  turnMessageId,
  history: [],
  runtimeSteps: [],
  thinkingTitle: "Thinking",
  thinkingDetail: "",
  ...changes,
});
/**
 * Turns each item into one line of id, status and the ids of its commands, with the turn's prefix
 * cut from the id: "tool:older done run-1".
 */
const shown = (changes: Partial<TurnTimelineInput>) =>
  timelineItemsForTurn(turnOf(changes)).map(({ id, status, commands }) =>
    [id.replace(`${turnMessageId}:`, ""), status, ...commands.map(({ executionId }) => executionId)].join(" "),
  );

describe("timelineItemsForTurn", () => {
  it("shows each piece of work once: actions, steps, then other runs", () => {
    // The ids of the records say what should happen to them. "claimed" names run-1, which the
    // older action already shows, so it is left out; "asked" and "announced" are left out too.
    // "listing" takes run-2, so only run-3 and run-4 remain as commands of their own. The run of
    // turn-2 must not appear.
    const command = { command: "npm test", executable: "npm", args: [] };
    const items = shown({
      toolActions: [
        action({ actionId: "newer", actionKind: "approval" }),
        action({ actionId: "older", commandExecutionId: "run-1", command }),
      ],
      runtimeSteps: [
        step(9, { id: "kept", title: "Read file contents" }),
        step(8, { id: "asked", kind: "approval", detail: "" }),
        step(7, { id: "claimed", commandExecutionIds: ["run-1"] }),
        step(6, { id: "announced", title: "Command staged" }),
        step(5, { id: "listing", detail: "", commandExecutionIds: ["run-2"] }),
      ],
      history: [
        run({ executionId: "run-4", command: "git push", label: "", status: "running" }),
        run({ executionId: "run-3", command: "git status", label: "Status", status: "timeout" }),
        run({ executionId: "run-2", command: "ls", label: "List" }),
        run(),
        run({ turnMessageId: "turn-2" }),
      ],
    });
    expect(items).toEqual([
      "tool:older done run-1",
      "tool:newer done",
      "step:listing done run-2",
      "step:kept done",
      "command:run-3 failed run-3",
      "command:run-4 active run-4",
    ]);
  });

  it("shows the newest twelve steps, or that the turn thinks", () => {
    // Times fall from 20 to 8 while the ids rise from 0 to 12, so step 0 is the newest and has to
    // come last.
    const steps = Array.from({ length: 13 }, (_, index) => step(20 - index, { id: String(index) }));
    expect(shown({ runtimeSteps: steps })).toHaveLength(12);
    expect(shown({ runtimeSteps: steps }).at(-1)).toBe("step:0 done");
    expect(shown({})).toEqual(["optimistic:analysis active"]);
  });
});

describe("waterfallNodesForTurn", () => {
  it("gathers groups and folds tool calls where the first of them stood", () => {
    // " group " and "group" are one group after trimming, and the blank group id of step "d"
    // counts as none. Of the two interruptions only the one of this turn is kept.
    const nodes = waterfallNodesForTurn(
      turnOf({
        toolActions: [
          action({ actionId: "c", status: "queued" }),
          action({ actionId: "b", groupId: " group " }),
          action({ actionId: "a", groupId: "group" }),
        ],
        runtimeSteps: [step(1, { id: "d", groupId: " " })],
        interruptions: ["turn-2", turnMessageId].map((id) => ({
          turnMessageId: id,
          reason: "user_cancelled",
          at: moment(9),
        })),
      }),
    );
    // Two rounds hold three calls: two in the group and "c" alone. The group is done and "c" is
    // pending, which combine to "active". The summary stands where the group stood, ahead of step
    // "d".
    expect(nodes).toMatchObject([
      {
        kind: "tool_loop_summary",
        status: "active",
        roundCount: 2,
        toolCallCount: 3,
        children: [
          { kind: "tool_group", id: "turn-1:group:group", status: "done", items: [{}, {}] },
          { kind: "item", item: { id: "turn-1:tool:c" } },
        ],
      },
      { kind: "item", item: { id: "turn-1:step:d" } },
      { kind: "interruption", turnMessageId },
    ]);
  });

  it("leaves a single call as it is", () => {
    // One tool node isn't folded into a summary. A group of one also keeps the exact status of its
    // item, "pending", where a combined status would say "active".
    expect(
      waterfallNodesForTurn(turnOf({ toolActions: [action({ groupId: "group", status: "queued" })] })),
    ).toMatchObject([{ kind: "tool_group", status: "pending" }]);
  });
});
