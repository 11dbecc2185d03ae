/*
 * Leads a single thread through a refusal, a resume, a rejected approval, a stop by the user and a
 * restart, and checks the recorded turn ends after each. The steps build on one another: every
 * expected list carries on from the one before, so moving or adding a turn changes all that
 * follow.
 */
import { expect, test } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { startThread } from "../../permissions/approvals/approvals.fixture.ts";

/**
 * Holds a reply midway, so that its turn is still in work when it is paused or the host restarts.
 */
const never = new Promise<void>(() => {});

test("each turn keeps the end to which it came, whatever comes later", async () => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  const { sessionId, gateway } = thread;
  // One entry for each prompt, in order; null stands for a turn without an end.
  const ends = () => {
    const { messages, turnEnds } = thread.session();
    return messages.flatMap(({ id, role }) => (role === "user" ? (turnEnds[id] ?? null) : []));
  };
  const latest = () => thread.events.at(-1)?.sessionProjection?.latestTurn?.end;

  await thread.ask("Read it", calling("read_file", { path: "a.txt" }), refusal(400, "down", "Down."));
  expect([ends(), latest()]).toEqual([["paused"], "paused"]);
  gateway.scriptReplies({ text: "It says alpha." });
  await thread.resume();
  expect([ends(), latest()]).toEqual([["completed"], "completed"]);

  await thread.ask("Write it", calling("write_file", { path: "b.txt", content: "beta" }));
  // The write waits for approval, so the new turn is open while the earlier end stays.
  expect([ends(), latest()]).toEqual([["completed", null], null]);
  await thread.decide("reject");
  expect(ends()).toEqual(["completed", "cancelled"]);

  const startTelling = async (prompt: string) => {
    gateway.scriptReplies({ text: ["Once", " upon"], heldMidway: { piece: 2, until: never } });
    await thread.send(prompt);
    await eventually(() => expect(thread.session().taskTimeline?.at(-1)?.text).toBe("Once"));
  };
  await startTelling("Tell a story");
  await thread.host.pauseSession(sessionId);
  expect(ends().at(-1)).toBe("paused");
  // Asking anew takes up another turn, and takeUpTurn then changes the paused end of the story to
  // "stopped".
  await thread.ask("Be brief", { text: "The end." });
  expect(ends()).toEqual(["completed", "cancelled", "stopped", "completed"]);

  // A question that no turn has asked says nothing about the turn above it.
  const question = {
    id: "commit",
    kind: "commit",
    title: "Commit",
    detail: "",
    permissionLabel: "",
    sessionId,
  } as const;
  await thread.host.requestApproval(question);
  await thread.decide("reject");
  // The last turn already has a final end, and recordTurnEnd replaces only a missing or paused
  // one.
  expect(ends().at(-1)).toBe("completed");

  await startTelling("Tell another");
  await thread.restart();
  expect(ends()).toEqual(["completed", "cancelled", "stopped", "completed", "paused"]);
});
