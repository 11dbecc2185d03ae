/*
 * Checks the order in which stored messages and timeline entries appear together, and which
 * messages are left out because an answer segment already stands for them. The merge places a
 * message by its represented neighbours, by its time if the host wrote it, or in the slot of its
 * own entry if it holds more than text. The last test calls the filter behind this directly.
 */
import { expect, test } from "vitest";
import { moment } from "../session-records.fixture.ts";
import { message as turnMessage } from "../turn/turn-records.fixture.ts";
import { filterUnrepresentedAssistantMessages, mergeTaskTimelineWithAssistantMessages } from "./message-placement.ts";
import { answer, toolEntry } from "./timeline-records.fixture.ts";

const message = (id: string, content = id, changes = {}) => turnMessage(id, 0, { content, ...changes });
/**
 * An image is a block other than markdown, which is what makes a message richer than its entry.
 */
const picture = { blocks: [{ kind: "image" as const, path: "/projects/a.png" }] };

test("messages stand beside the represented ones around them", () => {
  const entries = [
    answer(2, "two", { messageId: "two" }),
    answer(5, "five", { messageId: "five" }),
    toolEntry({ sequence: 7 }),
  ];
  const messages = ["before", "two", "between", "five", "after"].map((id) => message(id));
  const shown = mergeTaskTimelineWithAssistantMessages(entries, messages).map((item) =>
    item.type === "message" ? item.message.id : item.entry.id,
  );
  // The places are 1.5, 2, 4.5, 5, 5.5 and 7: half a step before the next represented message, or
  // after the previous one.
  expect(shown).toEqual(["before", "assistant:2", "between", "assistant:5", "after", "tool:7"]);
  // With no represented message to hold on to, it goes half a step past the highest sequence.
  expect(mergeTaskTimelineWithAssistantMessages([entries[2]!], [message("alone")]).map(({ type }) => type)).toEqual([
    "timeline",
    "message",
  ]);
});

test("a note of the host stays where it was written while the turn goes on below it", () => {
  // The note of second 4 goes before the first entry at least one full second later, the one at 5,
  // and so gets 4.5.
  const entries = [1, 5, 9].map((second) => toolEntry({ sequence: second, createdAt: moment(second) }));
  const note = turnMessage("note", 4, { role: "system" });
  const items = mergeTaskTimelineWithAssistantMessages(entries, [note]);
  expect(items.map(({ type }) => type)).toEqual(["timeline", "message", "timeline", "timeline"]);
});

test("a message with more than text is shown once, in the place of its entry", () => {
  const items = mergeTaskTimelineWithAssistantMessages(
    [answer(1, "one", { messageId: "one" }), toolEntry({ sequence: 2 })],
    [message("one", "one", picture)],
  );
  expect(items.map(({ type }) => type)).toEqual(["message", "timeline"]);
});

test("a segment without a message id stands for one message with its text", () => {
  const segments = [answer(1, "Hello"), answer(2, "linked", { messageId: "linked" }), answer(3, " ")];
  const messages = [
    message("linked", "Other words"),
    message("picture", "Hello", picture),
    message("longer", "Hello and welcome"),
    message("same", "Hello"),
    message("empty blocks", "Bye", { blocks: [] }),
  ];
  // "Hello" stands for one message, and the longer one uses it up because it begins with that
  // text. So "same" stays until a second "Hello" segment raises the count to two. An empty list of
  // blocks is treated as plain text.
  const left = filterUnrepresentedAssistantMessages(messages, segments);
  expect(left.map(({ id }) => id)).toEqual(["picture", "same", "empty blocks"]);
  const counted = filterUnrepresentedAssistantMessages(messages, [...segments, answer(4, "Hello")]);
  expect(counted.map(({ id }) => id)).toEqual(["picture", "empty blocks"]);
});
