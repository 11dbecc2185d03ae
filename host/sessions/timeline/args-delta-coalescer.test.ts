/*
 * Drives the coalescer with a hand-operated clock: scheduled flushes land in an array and run only
 * when a test calls them. What is emitted is collected in order, so the tests can tell which
 * pieces were joined and when they left.
 */
import { expect, test } from "vitest";
import type { ToolArgsDelta } from "../../../shared/session/progress/runtime-event.ts";
import { ToolArgsDeltaCoalescer } from "./args-delta-coalescer.ts";

function coalescer() {
  const emitted: ToolArgsDelta[] = [];
  const timers: (() => void)[] = [];
  const instance = new ToolArgsDeltaCoalescer({
    flushIntervalMs: 50,
    flushBytes: 8,
    emit: (_, delta) => emitted.push(delta),
    // push returns the array's new length, which serves as the timer's handle and is never null.
    schedule: (flush) => timers.push(flush),
    cancel: () => timers.pop(),
  });
  return { instance, emitted, timers };
}

const delta = (toolCallIndex: number, argsDelta: string, totalArgsLength: number, toolName: string | null = null) => ({
  streamId: "s",
  turnMessageId: "turn",
  toolCallIndex,
  toolName,
  argsDelta,
  totalArgsLength,
});

test("pieces of one call wait together and leave as one", () => {
  const { instance, emitted, timers } = coalescer();
  instance.push("session", delta(0, "ab", 2));
  instance.push("session", delta(0, "cd", 4, "read_file"));
  expect([emitted.length, timers.length]).toEqual([0, 1]);
  timers[0]!();
  // The timer has already emptied the buffer, so this second flush must emit nothing.
  instance.flush();
  expect(emitted).toEqual([delta(0, "abcd", 4, "read_file")]);
});

test("a full buffer leaves at once, and another call never joins it", () => {
  const { instance, emitted, timers } = coalescer();
  instance.push("session", delta(0, "12345678", 8));
  instance.push("session", delta(0, "a", 9));
  instance.push("session", delta(1, "b", 1));
  instance.push("session", delta(0, "c", 10));
  // Eight characters reach the limit and leave at once. Each change of call index then pushes out
  // the piece before it, and "c" still waits on the one remaining timer.
  expect(emitted.map(({ toolCallIndex, argsDelta }) => [toolCallIndex, argsDelta])).toEqual([
    [0, "12345678"],
    [0, "a"],
    [1, "b"],
  ]);
  expect(timers).toHaveLength(1);
});
