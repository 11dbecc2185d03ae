/*
 * Checks how pieces of an answer are joined into the whole text of its timeline entry. One reader
 * follows the answer from offset 0; the other joins at offset 10 and has to take the beginning
 * from what the page has read.
 */
import { expect, test } from "vitest";
import type { AssistantDelta, RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { event, moment } from "../session-records.fixture.ts";
import { ArrivingAnswers } from "./arriving-answers.ts";

/**
 * The timeline entry carries no text, because an entry that has one is passed on unchanged.
 */
const arriving = (textDelta: string, textOffset: number, done = false): RuntimeEvent => {
  const assistantDelta: AssistantDelta = {
    streamId: "s",
    turnMessageId: "t",
    phase: "answer",
    textDelta,
    textOffset,
    done,
  };
  const times = { createdAt: moment(0), updatedAt: moment(0) };
  const entry = {
    id: "assistant:s",
    turnMessageId: "t",
    sequence: 1,
    revision: 1,
    visibility: "user",
    ...times,
  } as const;
  const timelineEntry = { ...entry, kind: "assistant_segment", status: "streaming" } as const;
  return event(textOffset + 1, { type: "assistant_delta", assistantDelta, timelineEntry });
};

test("an entry has the whole text, whether the page was there from the start or has read the beginning", () => {
  const followed = new ArrivingAnswers();
  const loadedLate = new ArrivingAnswers();
  const textIn = (answers: ArrivingAnswers, next: RuntimeEvent, shown?: string) =>
    answers.complete(next, () => shown).timelineEntry?.text;
  expect(textIn(followed, arriving("Once ", 0))).toBe("Once ");
  expect(textIn(followed, arriving("upon ", 5))).toBe("Once upon ");
  // The piece starts at 5 again and overlaps the last one, so it must not be appended as a second
  // "upon".
  expect(textIn(followed, arriving("upon a ", 5))).toBe("Once upon a ");
  expect(textIn(loadedLate, arriving("a ", 10), "Once upon ")).toBe("Once upon a ");
  // The kept text starts at 10, so the shown one is cut to its first 10 characters. Otherwise "a "
  // would appear twice.
  expect(textIn(loadedLate, arriving("time", 12), "Once upon a ")).toBe("Once upon a time");
});
