/*
 * Checks how withRuntimeStep puts a new step at the head of a list: which earlier steps it ends or
 * drops, and how long the list may get. Each case of the table holds an earlier list, the next
 * step and the resulting list written out as text.
 */
import { expect, test } from "vitest";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { createRuntimeStep, withRuntimeStep } from "./runtime-step.ts";

/**
 * The given id replaces the generated one, so that a case can name its steps. What is in `more`
 * comes last and can change the turn.
 */
function step(id: string, status: TaskRuntimeStep["status"], more: Partial<TaskRuntimeStep> = {}): TaskRuntimeStep {
  return { ...createRuntimeStep("command", id, "", status, "turn-1"), id, ...more };
}

const shown = (steps: TaskRuntimeStep[]) => steps.map(({ id, status }) => `${id} ${status}`).join(", ");

test.each<[what: string, earlier: TaskRuntimeStep[], next: TaskRuntimeStep, result: string]>([
  [
    "a step that is over ends the active ones of its turn",
    [step("a", "active"), step("b", "active"), step("other", "active", { turnMessageId: "turn-2" })],
    step("c", "failed"),
    "c failed, a done, b done, other active",
  ],
  ["an active step leaves them", [step("a", "active")], step("b", "active"), "b active, a active"],
  [
    "steps without a turn are one turn",
    [step("a", "active", { turnMessageId: undefined })],
    step("b", "done", { turnMessageId: null }),
    "b done, a done",
  ],
  ["a step takes its own place", [step("a", "done"), step("b", "active")], step("b", "done"), "b done, a done"],
  [
    "an active step of a command takes the place of the command's other active one",
    [step("started", "active", { commandExecutionIds: ["run-1"] }), step("a", "active")],
    step("progress", "active", { commandExecutionIds: ["run-1"] }),
    "progress active, a active",
  ],
])("%s", (_, earlier, next, result) => {
  expect(shown(withRuntimeStep(earlier, next))).toBe(result);
});

// Eighteen and the new one make nineteen. The list runs from newest to oldest and is cut at its
// tail, so step-17 goes.
test("the oldest step goes when there are too many", () => {
  const eighteen = Array.from({ length: 18 }, (_, index) => step(`step-${index}`, "done"));
  const steps = withRuntimeStep(eighteen, step("new", "done"));
  expect([steps.length, steps[0]?.id, steps.at(-1)?.id]).toEqual([18, "new", "step-16"]);
});
