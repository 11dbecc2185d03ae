/*
 * Pins down the percents and texts of a website clone, from the first approval to publishing.
 * Phases, free stage texts and file counts are checked each by itself, and then the rule that
 * merges a new percent with the one shown before. Phase names come from the shared module where it
 * has them, so a rewording there is followed, while the percents and titles are fixed here.
 */
import { expect, test } from "vitest";
import {
  repairQueuedPhase,
  repairVerificationPhase,
  websitePhases,
  websiteSteps,
} from "../../../../shared/website-cloner/website-phases.ts";
import { websiteApprovalStageNotice, websiteStageCopy } from "./website-copy.ts";
import {
  isWebsiteChainAnchorPhase,
  progressFromWebsiteChainPhase,
  progressFromWebsiteClonerStage,
  progressFromWebsiteProjectGenerationCount,
  progressWithPreviousForWebsite,
  websiteProjectProgressCountLabel,
} from "./website-progress.ts";

// Null marks a phase that isn't an anchor: collecting evidence has a title but no percent from the
// chain. The loop body ties the two together, so a phase added as an anchor must also get a
// percent.
test.each([
  [websitePhases.evidenceApproval, null, "正在复刻网站取证"],
  [websitePhases.projectApproval, 48, "等待 Website Cloner 项目审批"],
  [websitePhases.projectGeneration, 50, "正在生成 Website Cloner 项目"],
  [websitePhases.filesWritten, 88, "正在生成 Website Cloner 项目"],
  [repairQueuedPhase(1, 2), 94, "正在优化构建"],
  [websitePhases.repairing, 94, "正在优化构建"],
  [repairVerificationPhase(2, 2), 94, "正在优化构建"],
  [websitePhases.buildPassed, 97, "构建通过"],
  [websitePhases.publishing, 98, "正在部署到 Cloudflare"],
])("the phase %s stands at %s", (runtimePhase, percent, title) => {
  expect(progressFromWebsiteChainPhase({ runtimePhase })).toBe(percent);
  expect(isWebsiteChainAnchorPhase(runtimePhase)).toBe(percent !== null);
  expect(websiteStageCopy(runtimePhase, "zh-CN").title).toBe(title);
});

test("other projects than a clone are no phase of it", () => {
  expect(isWebsiteChainAnchorPhase("Generating Game Live Demo project")).toBe(false);
});

// A passed build holds publishing at 97 instead of 98, an open approval lifts written files from
// 88 to 89, and a count replaces the flat 50.
test("a build that has passed, an approval and a count decide within a phase", () => {
  const percent = progressFromWebsiteChainPhase;
  expect(percent({ runtimePhase: websitePhases.publishing, verificationStatus: "passed" })).toBe(97);
  expect(percent({ runtimePhase: websitePhases.filesWritten, awaitingApproval: true })).toBe(89);
  expect(percent({ runtimePhase: websitePhases.projectGeneration, countedPercent: 73 })).toBe(73);
});

// The times sit at the edges of the formulas. A build stays at 93 for 29 seconds, as its first
// step comes at 30, and 900 seconds run into the cap of 96. The browser reaches its cap at 280
// seconds, 10 + 2 * 14 = 38, and -5 seconds count as 0.
test.each([
  [websiteSteps.build, 29, 93],
  [websiteSteps.build, 60, 95],
  [websiteSteps.build, 900, 96],
  [websiteSteps.install, 60, 93],
  ["Website Cloner: design token extraction", 0, 42],
  ["Opening a hidden browser", 280, 38],
  ["Opening a hidden browser", -5, 10],
  ["static evidence", 0, 10],
  ["正在对目标站进行取证", 0, 8],
  [websitePhases.evidenceApproval, 0, 5],
  ["Reading files", 0, null],
])("the stage %s stands after %s seconds at %s", (text, seconds, percent) => {
  expect(progressFromWebsiteClonerStage(text, seconds)).toBe(percent);
});

// 6/10 gives 50 + 0.6 * 38 = 72.8, rounded to 73. More files than planned stop at 88, and a total
// of 0 is no count, which avoids a division by zero.
test("the last count of files tells the percent and the label", () => {
  const text = "2/10 files, now 6/10";
  expect(progressFromWebsiteProjectGenerationCount(text)).toBe(73);
  expect(websiteProjectProgressCountLabel(text, "en-US")).toBe("Code files 6/10");
  expect(progressFromWebsiteProjectGenerationCount("12/10")).toBe(88);
  expect(progressFromWebsiteProjectGenerationCount("0/0")).toBeNull();
});

// The columns are the new percent, the one shown before, the stage's percent, the chain's floor
// and the result. The first row also fixes the step at 8, and the last one the top of the range at
// 98.
test.each([
  ["climbs in steps", 90, 60, 90, 0, 68],
  ["stays when a stage falls back within the project", 40, 60, 48, 0, 60],
  ["falls when a new clone begins", 10, 60, 10, 0, 10],
  ["stays while the chain holds it", 10, 60, 10, 50, 60],
  ["stays when it hadn't reached the project", 10, 40, 10, 0, 40],
  ["begins at the chain's floor", 50, null, 50, 94, 94],
  ["never arrives while the clone runs", 100, 97, 97, 100, 98],
])("the bar %s", (_name, percent, previous, staged, floor, shown) => {
  expect(progressWithPreviousForWebsite(percent, previous, staged, floor)).toBe(shown);
});

test("texts name the round of a repair when there is one", () => {
  expect(websiteStageCopy("", "zh-CN", true, 2).detail).toContain("增补文件（第 2 轮优化），");
  expect(websiteStageCopy("", "en-US", true, 0).detail).toContain("files; verification");
  expect(websiteApprovalStageNotice("Repair-2", "en-US")).toContain("(optimization round 2)");
  expect(websiteApprovalStageNotice("build-approval", "en-US")).toContain("not the last step");
  for (const phase of ["repair-limit", "delivered", "", null]) {
    expect(websiteApprovalStageNotice(phase, "en-US")).toBeNull();
  }
});
