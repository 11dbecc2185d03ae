// How far a website clone has come. It runs over several turns, and one bar runs through all of them.
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import {
  isProjectApprovalPhase,
  isProjectGenerationPhase,
  isPublishingPhase,
  isRepairPhase,
  websiteBuildOutcomes,
  websitePhases,
  websiteSteps,
} from "../../../../shared/website-cloner/website-phases.ts";
import { MAX_PERCENT_STEP, WEBSITE_PERCENT_RANGE } from "../constants.ts";
import { lastCount } from "./counts.ts";
import { mentions } from "./phrases.ts";

/**
 * Takes the phase's wording as well as the outcome's, so it works on a runtime phase and on an
 * item's text alike.
 */
export const isBuilt = mentions(websitePhases.buildPassed, websiteBuildOutcomes.passed);
/**
 * Shared by the stage table and websiteStageCopy, so the percent 48 and the approval title go by
 * the same phrases.
 */
export const awaitsProjectApproval = mentions(
  "node project approval staged",
  websitePhases.projectApproval,
  "project-level approval",
  "项目级审批",
);
const isWritten = mentions(websitePhases.filesWritten);
/**
 * Goes by wording such as "repair turn 1/2" and gives the percent, whereas isRepairPhase decides
 * whether the phase is an anchor. A new wording for repairs has to satisfy both.
 */
const isRepairing = mentions("repair build verification running", websitePhases.repairing, /repair turn \d+\/\d+/i);

/** True for runtime phases that only a clone's later stages set. */
export const isWebsiteChainAnchorPhase = (phase: string): boolean =>
  [isProjectApprovalPhase, isProjectGenerationPhase, isPublishingPhase, isWritten, isBuilt, isRepairPhase].some(
    (matches) => matches(phase),
  );

export interface WebsiteChainPhase {
  runtimePhase: string;
  verificationStatus?: string | null;
  awaitingApproval?: boolean;
  /** From the count of the files that are written. */
  countedPercent?: number | null;
}

/**
 * The order of the checks is the rule. A passed verification beats the phase, so publishing after
 * it stays at 97. Null means that the phase belongs to no later stage, and the caller then
 * searches the free text.
 */
export function progressFromWebsiteChainPhase(chain: WebsiteChainPhase): number | null {
  const { runtimePhase, verificationStatus, awaitingApproval, countedPercent } = chain;
  if (verificationStatus === "passed" || isBuilt(runtimePhase)) return 97;
  if (isPublishingPhase(runtimePhase)) return 98;
  if (isRepairing(runtimePhase)) return 94;
  // 89 is also what the stage table gives the build approval, so both ways to that point agree.
  if (isWritten(runtimePhase)) return awaitingApproval ? 89 : 88;
  // 50 is the start of the range that a count fills, so the bar doesn't jump when the first count
  // arrives.
  if (isProjectGenerationPhase(runtimePhase)) return countedPercent ?? 50;
  return isProjectApprovalPhase(runtimePhase) ? 48 : null;
}

/** The first row that matches gives the percent at the seconds passed; long stages creep on. */
const stages: readonly [(text: string) => boolean, (seconds: number) => number][] = [
  [isBuilt, () => 97],
  [mentions(websiteBuildOutcomes.repairQueued, websiteBuildOutcomes.repairFailedToStart), () => 94],
  [mentions(websiteSteps.build), (seconds) => Math.min(96, 93 + Math.floor(seconds / 30))],
  [mentions(websiteSteps.install), (seconds) => Math.min(93, 89 + Math.floor(seconds / 15))],
  [mentions(websiteSteps.buildApproval), () => 89],
  [isProjectGenerationPhase, () => 50],
  [awaitsProjectApproval, () => 48],
  [
    mentions(
      "component spec generation",
      /component specs? (?:generated|prepared|ready)/i,
      "generating component specs",
      /website cloner:\s*(?:component spec|design token)/i,
      "asset inventory",
      "ASSET_MANIFEST.json was generated",
      "资产清点",
      "资产清单",
      "design token extraction",
      "DESIGN_TOKENS.md was generated",
      "设计 token 提取",
      "设计令牌提取",
      "section decomposition",
      "section/component specs",
      /section.*prepared/i,
      "section 拆解",
      "组件拆解",
      "screenshot quality",
      "quality check",
      "截图质量",
      "rendered website evidence captured",
      "browser-rendered evidence was captured",
      /browser evidence.*ready/i,
      /浏览器.*取证.*完成/,
    ),
    () => 42,
  ],
  [
    mentions(
      "browser render",
      "capturing rendered website evidence",
      "hidden browser",
      "desktop/mobile screenshots",
      "浏览器渲染",
      "隐藏浏览器",
    ),
    (seconds) => Math.min(38, 10 + 2 * Math.floor(seconds / 20)),
  ],
  [mentions("static fetch evidence", "fetch_url", "static evidence", "静态抓取", "静态取证"), () => 10],
  [
    mentions(
      "collecting website cloner target evidence",
      "target-site evidence",
      "evidence authorization was accepted",
      /目标站.*取证/,
    ),
    () => 8,
  ],
  [
    mentions(
      "website cloner evidence approval staged",
      websitePhases.evidenceApproval,
      "授权 website cloner",
      "取证授权",
    ),
    () => 5,
  ],
];

/**
 * The table runs from the end of a clone to its beginning, so a text that names both the build and
 * the install counts as the build. Missing or negative seconds become 0, which gives a creeping
 * stage its starting percent. Null if no row matches.
 */
export function progressFromWebsiteClonerStage(text: string, elapsedSeconds?: number | null): number | null {
  const stage = stages.find(([matches]) => matches(text));
  return stage ? stage[1](Math.max(0, elapsedSeconds ?? 0)) : null;
}

/**
 * Maps the count onto 50 to 88, between the start of project generation and the written files:
 * 6/10 gives 73. The last count in the text is the one that counts.
 */
export function progressFromWebsiteProjectGenerationCount(text: string): number | null {
  const count = lastCount(text);
  return count ? Math.round(50 + (count.done / count.total) * 38) : null;
}

export function websiteProjectProgressCountLabel(text: string, language: Language): string | null {
  const count = lastCount(text);
  return count ? `${language === "zh-CN" ? "代码文件" : "Code files"} ${count.done}/${count.total}` : null;
}

/** The percent to show: it climbs in steps, and falls only when a new clone begins. */
export function progressWithPreviousForWebsite(
  percent: number,
  previousPercent: number | null | undefined,
  stagedPercent: number | null,
  chainFloor = 0,
): number {
  // The chain's floor lifts the percent, so a new turn of the same clone doesn't start low: 50
  // with a floor of 94 begins at 94.
  const target = Math.max(percent, chainFloor, 0);
  // Nothing shown before means nothing to climb from, so the target appears without steps.
  if (previousPercent == null || !Number.isFinite(previousPercent)) return withinRange(target);
  const previous = withinRange(previousPercent);
  // A new clone shows by a stage no later than 42, the last of the evidence, after a bar that had
  // reached project generation at 50. A floor of 50 or more means that the chain is still the old
  // one, and an unknown stage proves nothing; in both cases the bar stays.
  const beganAnew = stagedPercent !== null && stagedPercent <= 42 && previous >= 50 && chainFloor < 50;
  if (beganAnew) return withinRange(target);
  // From 60 towards 90 the next value is 68 with a step of 8; a target of 40 leaves it at 60.
  return target <= previous ? previous : withinRange(Math.min(previous + MAX_PERCENT_STEP, target));
}

/**
 * The upper bound keeps a running clone short of the end; deriveLiveTailProgress sets 100 itself
 * once the turn is completed.
 */
const withinRange = (percent: number) =>
  Math.min(WEBSITE_PERCENT_RANGE.most, Math.max(WEBSITE_PERCENT_RANGE.least, percent));
