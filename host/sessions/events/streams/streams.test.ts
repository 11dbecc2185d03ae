/*
 * Sends streamed pieces and final messages through a host with a running turn, and checks four
 * results of it: the events sent to the page, the session's timeline, the debug log and the
 * requests to save. The pieces share one stream and one turn unless a test says otherwise, so they
 * continue each other.
 */
import { expect, test } from "vitest";
import type { AssistantDelta, ToolArgsDelta } from "../../../../shared/session/progress/runtime-event.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import { startTurn } from "../running-turn.fixture.ts";

const answer = (textDelta: string, more: Partial<AssistantDelta> = {}): AssistantDelta => ({
  streamId: "stream",
  turnMessageId: "turn",
  textDelta,
  phase: "answer",
  done: false,
  ...more,
});

/**
 * The total is given by hand and includes the piece itself: 4 after the first four characters, 8
 * after the next four.
 */
const toolArgs = (argsDelta: string, totalArgsLength: number): ToolArgsDelta => ({
  streamId: "stream",
  turnMessageId: "turn",
  toolCallIndex: 0,
  toolName: "write_file",
  argsDelta,
  totalArgsLength,
});

test("what streams while the user pauses waits, joined by stream", () => {
  const { host, session, sent } = startTurn();
  const pause = { flushing: false, streams: [] };
  // An entry in this map is what makes holdStreamDelta keep pieces back.
  Object.assign(host, { userPausedSessions: new Map([["s", pause]]) });
  host.emitAssistantDelta("s", answer("Once ", { textOffset: 0 }));
  host.emitAssistantDelta("s", answer("upon ", { textOffset: 5 }));
  host.emitAssistantDelta("s", answer("a time", { textOffset: 10 }));
  host.emitAssistantDelta("s", answer("Think", { streamId: "stream-reasoning", phase: "reasoning" }));
  // This belongs to the first stream again, but a piece is joined only to the last one held, which
  // is now the reasoning. It gets its own place, and the order of arrival is kept.
  host.emitAssistantDelta("s", answer(", there"));
  host.emitToolArgsDelta("s", toolArgs('{"pa', 4));
  host.emitToolArgsDelta("s", toolArgs('th":', 8));
  expect([sent, session.taskTimeline]).toEqual([[], undefined]);
  // A joined piece keeps the offset of its first part, 0, and takes the total length of its
  // newest, 8.
  expect(pause.streams).toMatchObject([
    { delta: { textDelta: "Once upon a time", textOffset: 0 } },
    { delta: { textDelta: "Think" } },
    { delta: { textDelta: ", there" } },
    { delta: { argsDelta: '{"path":', totalArgsLength: 8 } },
  ]);

  // The entry is still in the map, but new pieces now pass. Setting the flag doesn't send the held
  // ones, hence one event.
  pause.flushing = true;
  host.emitAssistantDelta("s", answer("Now"));
  expect(sent).toHaveLength(1);
});

test("an answer that ends without further text is complete and gets saved", () => {
  const { host, session, sent, saves } = startTurn();
  host.emitAssistantDelta("s", answer("Done"));
  host.emitAssistantDelta("s", answer("", { done: true }));
  expect(session.taskTimeline).toMatchObject([{ id: "assistant:stream", text: "Done", status: "completed" }]);
  expect(sent.map(({ step, timelineEntry }) => [step.id, step.status, timelineEntry?.status])).toEqual([
    ["provider-stream-stream", "active", "streaming"],
    ["provider-stream-stream", "done", "completed"],
  ]);
  // Two changes of the timeline, but only the piece that ends the stream asks for a save.
  expect(saves).toEqual(["soon"]);
});

test("the arguments of a tool call are logged by the kilobyte, and where a file's path begins", () => {
  const { host, logged } = startTurn();
  for (let length = 100; length <= 3000; length += 100) {
    host.emitToolArgsDelta("s", toolArgs(length === 500 ? '"path":' : "x".repeat(100), length));
  }
  // 100 falls in stretch 0, 1100 in stretch 1 and 2100 in stretch 2 of 1024 characters. 500 is
  // logged only for its path, and 3000 is still in stretch 2.
  expect(logged.map(({ payload }) => [payload.totalArgsLength, payload.hasPathToken])).toEqual([
    [100, false],
    [500, true],
    [1100, false],
    [2100, false],
  ]);
  // Even without messages, the call drops what was remembered of the session's tool calls.
  host.logAssistantMessages("s", []);
  expect(host.toolArgsDebugBucketByStream.size).toBe(0);
});

const finalMessage = (content: string) => ({ ...createMessage("assistant", "Corvanta", content), id: "message" });

// Where text was shown, the closing piece brings none, or the page would have it twice. Otherwise
// it brings the whole text. Either way the segment ends with the text of the message.
test.each([
  ["that was shown", true, "", "Streamed"],
  ["that never showed text", false, "The final text", ""],
])("a final message closes the stream %s", (_, sawText, textDelta, streamed) => {
  const { host, session, sent } = startTurn();
  if (streamed) host.emitAssistantDelta("s", answer(streamed));
  const stream = { streamId: "stream", turnMessageId: "turn", phase: "answer" as const, sawText };
  host.lastAssistantStreamBySession.set("s", stream);
  host.logAssistantMessages("s", [finalMessage("The final text")], { providerMode: "provider" });
  expect(sent.at(-1)?.assistantDelta).toMatchObject({ textDelta, done: true, messageId: "message" });
  expect(session.taskTimeline).toMatchObject([
    { id: "assistant:stream", messageId: "message", text: "The final text", status: "completed" },
  ]);
  expect(host.lastAssistantStreamBySession.size).toBe(0);
});

test("an ordinary answer keeps its final segment alone, and a second look changes nothing", () => {
  const { host, session, logged, saves } = startTurn();
  host.emitAssistantDelta("s", answer("A first try", { streamId: "first" }));
  // No live stream is on record, so the message gets a segment of its own, and the streamed first
  // try is then removed.
  host.logAssistantMessages("s", [finalMessage("The answer")]);
  const [segment, ...others] = session.taskTimeline ?? [];
  expect([segment?.id, others]).toEqual(["assistant:message", []]);
  saves.length = 0;
  // The message is linked and its segment is already final and alone, so nothing is saved; only
  // the log gets another entry.
  host.logAssistantMessages("s", [finalMessage("The answer")]);
  expect([session.taskTimeline, saves]).toEqual([[segment], []]);
  expect(logged.map(({ kind }) => kind)).toEqual(["final_message", "final_message"]);
});

test("a turn with a tool call keeps every segment between its events", () => {
  const { host, session, inSession } = startTurn();
  host.emitAssistantDelta("s", answer("I will look", { done: true }));
  const toolRef = { toolId: "call", name: "read_file" };
  inSession(() => host.recordRuntimeStep({ kind: "command", title: "Read", detail: "", status: "done", toolRef }));
  host.logAssistantMessages("s", [finalMessage("Found it")]);
  expect(session.taskTimeline?.map(({ kind, text }) => text ?? kind)).toEqual([
    "I will look",
    "tool_event",
    "Found it",
  ]);
});

// Blank text with no live stream returns before the timeline is touched.
test("an empty final message changes nothing", () => {
  const { host, session, saves } = startTurn();
  host.logAssistantMessages("s", [finalMessage(" ")]);
  expect([session.taskTimeline, saves]).toEqual([undefined, []]);
});

// The pieces add up to 150,000 characters, sent once as pieces and once in the last entry. With
// the whole entry in each event it would be over 11 million.
test("what a growing answer costs on its way to the page grows with its text, not with the square", () => {
  const { host, sent } = startTurn();
  const piece = "0123456789".repeat(100);
  for (let number = 0; number < 150; number++)
    host.emitAssistantDelta("s", answer(piece, { textOffset: number * 1000 }));
  host.emitAssistantDelta("s", answer("", { done: true }));
  const size = sent.reduce((sum, event) => sum + JSON.stringify([event.assistantDelta, event.timelineEntry]).length, 0);
  expect(sent.at(-1)?.timelineEntry?.text).toHaveLength(150_000);
  expect(size).toBeLessThan(500_000);
});
