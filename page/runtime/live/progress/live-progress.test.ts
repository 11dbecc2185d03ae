/*
 * Checks how the progress of a live tail follows from its inputs, and how a count in a text
 * becomes a percent and a label. Nothing is remembered between calls: the previous percent, the
 * previous label and the chain's floor are passed in, so each case stands alone. An input that a
 * case leaves out has no say in its result.
 */
import { expect, test } from "vitest";
import { repairQueuedPhase, websitePhases } from "../../../../shared/website-cloner/website-phases.ts";
import { deriveLiveTailProgress, progressCountLabel, progressFromCount } from "./live-progress.ts";

const publishing = websitePhases.publishing;

test("a repair that is queued keeps a finished turn at work", () => {
  const progress = deriveLiveTailProgress({ state: "completed", runtimePhase: repairQueuedPhase(1, 2) });
  expect(progress).toMatchObject({ state: "active", profile: "website", title: "Optimizing the build", percent: 94 });
});

// With a previous 20, 7/8 may add only 8 and gives 28, while a finished turn goes straight to 100.
// A previous 60 outweighs the lower value of 1/8, and a floor of 96 holds during a repair.
test.each([
  ["a repair stands above what the chain has reached", { websiteRepairTurn: true, websiteChainFloor: 96 }, 96],
  ["a finished turn is at its end", { state: "completed", previousPercent: 20 }, 100],
  ["the bar climbs in steps", { runtimePhase: "7/8", previousPercent: 20 }, 28],
  ["the bar never falls", { runtimePhase: "1/8", previousPercent: 60 }, 60],
  ["time counts where nothing else does", { elapsedSeconds: 90 }, 60],
  ["time alone never finishes a turn", { elapsedSeconds: 100_000 }, 90],
] as const)("%s", (_name, input, percent) => {
  expect(deriveLiveTailProgress(input).percent).toBe(percent);
});

// The phase is the same in all three cases; the floor or a passed verification decides. The border
// lies above 40 and no higher than 48.
test("publishing belongs to a clone only once the clone has got that far", () => {
  const profile = (input: object) => deriveLiveTailProgress({ runtimePhase: publishing, ...input }).profile;
  expect(profile({ websiteChainFloor: 40 })).toBe("deploy");
  expect(profile({ websiteChainFloor: 48 })).toBe("website");
  expect(profile({ verificationStatus: "passed" })).toBe("website");
});

test("while a clone writes its files, their last count stays in sight", () => {
  const generating = { runtimePhase: websitePhases.projectGeneration, language: "zh-CN" } as const;
  const item = { title: "Writing files", detail: "2/10, then 6/10" };
  expect(deriveLiveTailProgress({ ...generating, activeTimelineItem: item })).toMatchObject({
    countLabel: "代码文件 6/10",
    percent: 73,
  });
  // No item tells a count here, so the previous label is kept, but only in the generating phase:
  // the next check drops it.
  expect(deriveLiveTailProgress({ ...generating, previousCountLabel: "代码文件 6/10" }).countLabel).toBe(
    "代码文件 6/10",
  );
  expect(deriveLiveTailProgress({ previousCountLabel: "Files 6/10" }).countLabel).toBeNull();
});

test("a long silence of the model is explained, until it ends or the turn waits for the user", () => {
  const { preparing, detail } = deriveLiveTailProgress({ preStreamSilenceSeconds: 8 });
  expect(preparing).toBe(true);
  // One second less still gives the usual detail, so the limit of 8 is inclusive.
  expect(detail).not.toBe(deriveLiveTailProgress({ preStreamSilenceSeconds: 7 }).detail);
  expect(deriveLiveTailProgress({ preStreamSilenceSeconds: null }).preparing).toBe(false);
  expect(deriveLiveTailProgress({ preStreamSilenceSeconds: 60, state: "awaiting_approval" }).preparing).toBe(false);
});

test.each([
  ["3/8", 42, "Files 3/8"],
  ["已写入 3 / 8 个文件", 42, "Files 3/8"],
  ["9/8", 92, "Files 8/8"],
  ["2/10, then 6/10", 28, "Files 6/10"],
  ["0/0", null, null],
  ["https://news.example/2024/05/17/today", null, null],
  ["cat reports/2024/05.csv", null, null],
])("the count in %s", (text, percent, label) => {
  // The expected percents fit 12 + 80 × done / total: 3/8 gives 42, and 9/8 is capped to 8/8 and
  // gives 92. Where a text holds two counts, the percent follows the first, 2/10, and the label
  // the last, 6/10.
  expect(progressFromCount(text)).toBe(percent);
  expect(progressCountLabel(text, "en-US")).toBe(label);
});
