/*
 * Checks in tables how a thread's model is chosen, how an effort carries over to a model and how
 * names are shortened.
 */
import { expect, test } from "vitest";
import { account, catalog } from "../login/account/accounts.fixture.ts";
import { effectiveModelPreference } from "./effective-preference.ts";
import { compactDisplayName } from "./model-labels.ts";
import { preferredReasoningEffort } from "./reasoning.ts";

const own = { modelId: "two", reasoningEffort: "high" };

// The own choice stays `two` throughout; only the selected ids vary. `three` rules out both the
// own model and the default, and `gone` matches no entry of the catalog.
test.each([
  ["its own model", ["one", "two"], own],
  ["the default when its model has left the list", ["one"], { modelId: "one", reasoningEffort: null }],
  ["the first offered model when both have", ["three"], { modelId: "three", reasoningEffort: null }],
  ["nothing when no model is offered", ["gone"], null],
])("a thread runs on %s", (_, selectedModelIds, expected) => {
  const known = account({ catalog: catalog("one", "two", "three"), selectedModelIds });
  expect(effectiveModelPreference(known, own)).toEqual(expected);
});

// In the first row null is not on offer, so `medium` steps in. In the last the model lists no
// efforts, which leaves null as the only choice.
test.each([
  [["low", "medium"], false, null, "medium"],
  [["low", "medium"], false, "low", "low"],
  [["low", "medium"], true, null, null],
  [[], true, "high", null],
])(
  "efforts %j, omission %s: %s becomes %s",
  (supportedReasoningEfforts, allowsReasoningOmission, current, expected) => {
    const entry = { ...catalog("one").entries[0]!, supportedReasoningEfforts, allowsReasoningOmission };
    expect(preferredReasoningEffort(entry, current)).toBe(expected);
  },
);

test.each([
  ["GPT-5.6 Sol", "gpt", "5.6 Sol"],
  ["Claude Sonnet", "claude", "Sonnet"],
  ["Claude-Sonnet", "claude", "Claude-Sonnet"],
  ["GPT-5", "other", "GPT-5"],
] as const)("%s of the family %s is shortened to %s", (name, family, short) => {
  expect(compactDisplayName(name, family)).toBe(short);
});
