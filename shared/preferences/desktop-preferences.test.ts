/*
 * Checks that stored preferences of any shape come out complete and within range, and that changes
 * merge without losing what they don't name. The rows feed raw records to the normalizer; the
 * later tests build on its result and pass changes through the merge.
 */
import { expect, test } from "vitest";
import {
  createDefaultDesktopPreferences,
  mergeDesktopPreferences,
  normalizeDesktopPreferences,
} from "./desktop-preferences.ts";

// A size of 20 is cut to 16, and the code size becomes 16 - 2 = 14; the stored 3 is ignored
// because it isn't marked as customised. With the mark, 30 is cut to 20.
test.each([
  ["an empty record", {}, { language: "zh-CN", theme: "dark", uiFontSize: 14, codeFontSize: 12 }],
  ["sizes beyond their range", { uiFontSize: 20, codeFontSize: 3 }, { uiFontSize: 16, codeFontSize: 14 }],
  ["a customised code size", { codeFontSize: 30, codeFontSizeCustomized: true }, { codeFontSize: 20 }],
  ["unknown words", { theme: "blue", language: "en" }, { theme: "dark", language: "zh-CN" }],
  [
    "context limits",
    {
      modelContextLimits: { " a ": { contextWindow: 9000 }, b: { contextWindow: 1 }, " ": { autoCompactPercent: 60 } },
    },
    { modelContextLimits: { a: { contextWindow: 9000 } } },
  ],
])("brings %s into its allowed form", (_, stored, expected) => {
  expect(normalizeDesktopPreferences(stored)).toMatchObject(expected);
});

test("a code size alone counts as customised, unless the change says otherwise", () => {
  const current = createDefaultDesktopPreferences();
  expect(mergeDesktopPreferences(current, { codeFontSize: 18 })).toMatchObject({
    codeFontSize: 18,
    codeFontSizeCustomized: true,
  });
  // The explicit false wins over the 18 sent along, so the size follows the interface again: 14 -
  // 2 = 12.
  expect(mergeDesktopPreferences(current, { codeFontSize: 18, codeFontSizeCustomized: false }).codeFontSize).toBe(12);
});

test("an older tour record keeps its progress and is offered again only to a known person", () => {
  const stored = { version: 1, cloudflare: { lastCompletedStep: "pages" }, replay: { offerStatus: "completed" } };
  const known = normalizeDesktopPreferences({ newUserTour: stored }, { existingPersistedUser: true });
  expect(known.newUserTour).toMatchObject({
    version: 2,
    cloudflare: { lastCompletedStep: "pages" },
    replay: { offerStatus: "pending" },
  });
  // Without the option the same record is taken as that of a new person, to whom no replay is
  // offered.
  expect(normalizeDesktopPreferences({ newUserTour: stored }).newUserTour.replay.offerStatus).toBe("not_applicable");

  // Only one member of the replay changes; the completed step and the rollout version must survive
  // the merge.
  const dismissed = mergeDesktopPreferences(known, { newUserTour: { replay: { offerStatus: "dismissed" } } });
  expect(dismissed.newUserTour).toMatchObject({
    cloudflare: { lastCompletedStep: "pages" },
    replay: { offerStatus: "dismissed", rolloutVersion: "0.6.3" },
  });
});
