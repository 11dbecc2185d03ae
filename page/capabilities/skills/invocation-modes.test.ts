/*
 * Runs the invocation controller against a registry held in a variable, with saves that stay open
 * until the test answers them. The controller reads and replaces that variable, and each save adds
 * an accept and refuse pair to a queue. The tests don't await a choice, since it resolves only
 * after its saves have ended.
 */
import { expect, test } from "vitest";
import type { SkillRegistry, SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { createSkillInvocationController, invocationMode } from "./invocation-modes.ts";

function start() {
  const skills = ["a", "b"].map((id) => ({ id, kind: "skill", allowImplicitInvocation: true }) as SkillRegistryEntry);
  const original: SkillRegistry = { skills, lastUpdatedAt: "" };
  let registry = original;
  const saves: { accept(): void; refuse(): void }[] = [];
  const failures: unknown[] = [];
  const controller = createSkillInvocationController({
    read: () => registry,
    update(next) {
      registry = next;
    },
    failed: (error) => failures.push(error),
    save: (sent) =>
      new Promise((resolve, reject) => {
        saves.push({
          // The accepted answer returns just what was sent, so those entries become what the host
          // has stored.
          accept: () => resolve({ skills: sent, lastUpdatedAt: "" }),
          refuse: () => reject(new Error("refused")),
        });
      }),
  });
  async function answer(how: "accept" | "refuse") {
    saves.shift()![how]();
    // A timer fires after the waiting promise callbacks, so by then the controller has handled the
    // answer and begun its next save.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return {
    controller,
    original,
    answer,
    failures,
    saves,
    shown: () => registry,
    modes: () => registry.skills.map(invocationMode),
  };
}

test("a choice shows at once, survives a registry that arrives meanwhile, and is taken back whole when refused", async () => {
  const { controller, original, answer, failures, shown, modes } = start();
  void controller.setMode("a", "explicit");
  expect(modes()).toEqual(["explicit", "implicit"]);
  expect(controller.project(original)).toEqual(shown());
  await answer("refuse");
  // The strict comparison also fails on a leftover implicitInvocationOverride set to undefined,
  // which toEqual would overlook.
  expect(shown()).toStrictEqual(original);
  expect(failures).toHaveLength(1);
});

test("a choice made during a save that fails stays, and is saved next", async () => {
  const { controller, answer, saves, modes } = start();
  void controller.setMode("a", "explicit");
  void controller.setMode("b", "explicit");
  await answer("refuse");
  await answer("accept");
  // The empty queue shows that the refused choice for a was not sent again.
  expect([modes(), saves]).toEqual([["implicit", "explicit"], []]);
});

test("a refused second choice goes back to what the host stored last, and no further", async () => {
  const { controller, answer, modes } = start();
  void controller.setMode("a", "explicit");
  void controller.setMode("a", "implicit");
  await answer("accept");
  expect(modes()[0]).toBe("implicit");
  // The accepted first save made "explicit" the state to return to, in place of the initial
  // "implicit".
  await answer("refuse");
  expect(modes()[0]).toBe("explicit");
});
