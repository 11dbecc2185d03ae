/*
 * Checks the preset selection and its single undo step against a draft held in memory, and then
 * the card order and the decision on a repeated card. The selection tests write, choose and undo
 * on one shared draft object, so the order of their steps matters. The two tables at the end call
 * pure functions and pin their results.
 */
import { expect, test } from "vitest";
import { findCreativePreset, findOfficeScene } from "./catalog/lookups.ts";
import { decideAction } from "./decide-action.ts";
import { createThreadStarterPresetState, type ThreadStarterDraftSnapshot } from "./preset-state.ts";
import { orderThreadStarterSessionItems } from "./session-order.ts";

function openDraft(typed = "", normalize = (text: string) => text) {
  const draft: ThreadStarterDraftSnapshot = { sessionId: "s1", revision: 0, text: typed, contextKey: "plain" };
  // Raises the revision even when the text stays the same, as a real edit would. getSnapshot hands
  // out copies, because a snapshot that aliased the draft would change along with it and an edit
  // could never end the undo.
  const write = (text: string, contextKey = draft.contextKey) =>
    !!Object.assign(draft, { text: normalize(text), contextKey, revision: draft.revision + 1 });
  const presets = createThreadStarterPresetState({
    getSnapshot: () => ({ ...draft }),
    replaceText: (text) => write(text, "plain"),
    restoreText: ({ text, contextKey }) => write(text, contextKey),
    onOfficeAction: (action) => action.kind === "prompt" && write(action.prompt, "skill"),
  });
  return { draft, write, presets };
}

test("an edit ends the undo but not the selection, and choosing the preset again keeps the edit", () => {
  const { draft, write, presets } = openDraft("mine");
  presets.select("C1-01");
  expect(presets.canUndo()).toBe(true);
  write("edited");
  expect([presets.canUndo(), presets.select("C1-01"), draft.text]).toEqual([false, true, "edited"]);
});

test("undo goes back one step, to the earlier preset or scene", () => {
  const { draft, presets } = openDraft();
  presets.selectOffice("doc-summary");
  // The scene replaced an empty draft, so applyCard kept no step to return to.
  expect(presets.canUndo()).toBe(false);
  presets.select("C1-01");
  presets.undo();
  expect([presets.snapshot().domain, draft.text]).toEqual(["office", findOfficeScene("doc-summary")!.prompt]);
  presets.select("C1-01");
  presets.select("C1-02");
  expect([presets.undo(), presets.undo()]).toEqual([true, false]);
  expect([presets.selectedId(), draft.text]).toEqual(["C1-01", findCreativePreset("C1-01")!.prompt]);
});

test("a scene stays selected through typing, and comes back only into its own thread and context", () => {
  const { draft, write, presets } = openDraft();
  presets.selectOffice("doc-summary");
  write("more");
  const selection = presets.snapshot();
  // Same text, but the context goes from "skill" to "plain", which alone drops the scene and makes
  // restore refuse it.
  write("more", "plain");
  presets.restore(selection);
  expect(presets.selectedId()).toBeNull();
  write("more", "skill");
  presets.restore(selection);
  expect(presets.selectedId()).toBe("doc-summary");
  draft.sessionId = "s2";
  presets.restore(selection);
  expect(presets.selectedId()).toBeNull();
});

test("a prompt that the composer changes on writing is not selected", () => {
  // The added space makes the text after the write differ from the prompt, so write returns no
  // step.
  const { presets } = openDraft("", (text) => `${text} `);
  expect([presets.select("C1-01"), presets.selectedId(), presets.canUndo()]).toEqual([false, null, false]);
});

test.each([
  [null, "trending", [0, 4, 5, 1, 3, 6, 2, 7]],
  ["s1", "trending", [4, 0, 7, 3, 1, 2, 5, 6]],
  ["s1", "doc-process", [7, 3, 5, 1, 4, 0, 2, 6]],
])("thread %s orders %s as %j", (sessionId, categoryId, order) => {
  expect(orderThreadStarterSessionItems([0, 1, 2, 3, 4, 5, 6, 7], sessionId, categoryId)).toEqual(order);
});

test.each([
  ["写", "key", "same"],
  ["写", "other", "confirm"],
  ["写吧", "key", "confirm"],
  [" ", "key", "apply"],
])("a repeated card on the draft %j in context %s is %s", (draft, contextKey, decision) => {
  // The earlier action is passed as a copy, so "same" in the first row cannot depend on object
  // identity.
  const action = { kind: "prompt", prompt: "写" } as const;
  expect(decideAction(draft, action, { ...action }, contextKey, "key")).toBe(decision);
});
