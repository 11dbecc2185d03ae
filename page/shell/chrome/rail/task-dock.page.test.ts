/*
 * Checks which plan phases reach the dock and how their status is turned into a class. Each case
 * puts phases and the running flag into the shared page state, draws the dock and reads the list
 * items back.
 */
import { expect, test } from "vitest";
import type { PlanPhase } from "../../../../shared/agent/execution-outline.ts";
import { el } from "../../elements.ts";
import { openPage, storedSession } from "../../fake-bridge.fixture.ts";
import { state } from "../../state.ts";
import { renderTaskTodoDock } from "./task-dock.ts";

const phase = (name: string, status: PlanPhase["status"]): PlanPhase => ({ name, status });

test("the dock lists the steps of the running task, never those of the host's templates", () => {
  openPage({});
  state.session = storedSession("session");
  const shown = (planPhases: PlanPhase[], isRunning = true) => {
    Object.assign(state, { planPhases, submitting: isRunning });
    renderTaskTodoDock();
    // The second class of an item is its status class, after `task-dock-item`.
    return [...el.taskTodoDock.querySelectorAll("li")].map(({ classList }) => classList.item(1));
  };
  const template = [phase("Capture task intent", "done"), phase("Draft plan and scope", "active")];
  const plan = [phase("Read the figures", "done"), phase("Write the report", "next")];
  expect(shown(template)).toEqual([]);
  // Filtering leaves one real step here, and the dock needs two.
  expect(shown([...template, plan[0]!])).toEqual([]);
  // The placeholder is dropped from a mixed plan, and "next" is drawn as "planned".
  expect(shown([template[0]!, ...plan])).toEqual(["status-done", "status-planned"]);
  expect(shown(plan, false)).toEqual([]);
});
