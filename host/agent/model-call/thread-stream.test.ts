/*
 * Plays scripted provider replies to a host and checks what the thread shows of an answer that
 * arrives in pieces: after a restart, when it runs on without end, and while a request waits to be
 * repeated.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { MODEL_RETRY_STEP } from "../../../shared/session/progress/runtime-step.ts";
import { startScriptedHost } from "../turn/scripted-host.fixture.ts";
import { ArrivingAnswer, takeArrivedAnswers } from "./arriving-answer.ts";

test("what had arrived of an answer at a crash is in the thread after it", async () => {
  const thread = await startScriptedHost();
  const shown = () => thread.host.sessions.get(thread.sessionId)?.taskTimeline?.map(({ text }) => text);
  // The role, three words, and then nothing more.
  const until = new Promise(() => {});
  // The hold never resolves, so "never" is not sent and the turn is still open when the host
  // restarts.
  thread.gateway.scriptReplies({ text: ["Once ", "upon ", "a time ", "never"], heldMidway: { piece: 4, until } });
  await thread.send("Tell me a story");
  await eventually(() => expect(shown()).toEqual(["Once upon a time "]));
  await thread.restart();
  expect(shown()).toEqual(["Once upon a time "]);

  // The second restart comes after a save, so the text has to survive in the saved state too, and
  // without being added twice.
  await thread.host.saved();
  await thread.restart();
  expect(shown()).toEqual(["Once upon a time "]);
});

test("the answers that a crash cut off come back in the order in which they began", async () => {
  const { host, sessionId } = await startScriptedHost();
  const turnMessageId = "turn-1";
  // The ids are out of alphabetical order, so sorting by id would fail the test.
  for (const streamId of ["d", "a", "c", "b"]) {
    new ArrivingAnswer(host, sessionId, { streamId, turnMessageId, phase: "answer", sawText: true }).write(streamId);
  }
  expect(takeArrivedAnswers(host).map(({ text }) => text)).toEqual(["d", "a", "c", "b"]);
});

test.each(["chat", "responses"] as const)("an answer without end on the %s wire is cut and says so", async (wire) => {
  const thread = await startScriptedHost({ wire });
  // Each piece has 1,000 characters. The stream stalls at piece 250 of 300, so the cut has to come
  // while the reply is still open, with over 200,000 characters kept.
  const endless = Array.from({ length: 300 }, () => "and so on ".repeat(100));
  await thread.ask("Go on", { text: endless, heldMidway: { piece: 250, until: new Promise(() => {}) } });
  expect(thread.answer()?.length).toBeGreaterThan(200_000);
  expect(thread.session().messages.at(-1)?.blocks?.at(-1)).toEqual({ kind: "failure", code: "endless" });
});

test("a wait before a request is made again shows in the thread until it is over", async () => {
  const thread = await startScriptedHost();
  await thread.ask("Hello", { status: 503, headers: { "retry-after": "2" }, body: "" }, { text: "Hi." });
  // A state may be reported more than once; the set below keeps the first of each, in order.
  const waits = thread.events.flatMap(({ step }) => (step?.id.startsWith(MODEL_RETRY_STEP) ? step.status : []));
  expect([...new Set(waits), thread.answer()]).toEqual(["pending", "done", "Hi."]);
});
