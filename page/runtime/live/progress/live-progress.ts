/*
 * Turns a snapshot of a running turn into what its progress display shows: title, detail, count,
 * percent and state. The input is first filled up into a Turn, then a work profile is chosen, and
 * the profile picks one of two paths: a website clone follows stages that span turns, other work
 * follows a file count or the clock. State texts and the reassurance are laid over the result
 * last. Nothing is remembered between calls, so the bar moves steadily only if the caller hands
 * the previous percent and count label back in.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import {
  isProjectGenerationPhase,
  isPublishingPhase,
  isRepairPhase,
} from "../../../../shared/website-cloner/website-phases.ts";
import { MAX_PERCENT_STEP, REASSURANCE_AFTER_SECONDS } from "../constants.ts";
import { firstCount, lastCount } from "./counts.ts";
import {
  type LiveTailState,
  type ModelOutput,
  outputCopy,
  type ProgressCopy,
  profileCopy,
  reassurance,
  stateCopy,
} from "./progress-copy.ts";
import { websiteStageCopy } from "./website-copy.ts";
import {
  isWebsiteChainAnchorPhase,
  progressFromWebsiteChainPhase,
  progressFromWebsiteClonerStage,
  progressFromWebsiteProjectGenerationCount,
  progressWithPreviousForWebsite,
  websiteProjectProgressCountLabel,
} from "./website-progress.ts";
import { chooseProfile, detectProfile, type WorkProfile } from "./work-profile.ts";

/** What the page knows of a running turn. */
export interface LiveTailProgressInput {
  state?: LiveTailState;
  runtimePhase?: string;
  activeTimelineItem?: { title: string; detail: string } | null;
  /** What an earlier item told of the turn's progress. */
  stickyProgressText?: string;
  /** The active item runs a command. */
  commandLike?: boolean;
  modelOutput?: ModelOutput;
  language?: Language;
  elapsedSeconds?: number;
  /**
   * Goes before elapsedSeconds when both are given; a negative value counts as 0.
   */
  displayElapsedSeconds?: number;
  /**
   * Without it the percent is shown at once instead of being approached in steps.
   */
  previousPercent?: number | null;
  previousCountLabel?: string | null;
  /** What the session's website clone has reached. */
  websiteChainFloor?: number;
  /**
   * Makes this a website turn whatever its phase says, and puts it at 94 before the previous
   * percent and the floor are applied.
   */
  websiteRepairTurn?: boolean;
  websiteRepairRound?: number | null;
  verificationStatus?: string | null;
  /** Null once the model has sent something. */
  preStreamSilenceSeconds?: number | null;
}

export interface LiveTailProgress extends ProgressCopy {
  countLabel: string | null;
  percent: number;
  /** False while the percent only follows the clock. */
  isMeasured: boolean;
  profile: WorkProfile;
  state: LiveTailState;
  /** The detail reassures that the model is still preparing its first output. */
  preparing: boolean;
}

/** The input with what several steps need. */
interface Turn extends LiveTailProgressInput {
  state: LiveTailState;
  runtimePhase: string;
  language: Language;
  seconds: number;
  itemText: string;
  wholeText: string;
}

type Advance = Pick<LiveTailProgress, "countLabel" | "percent"> & { copy: ProgressCopy };

export function deriveLiveTailProgress(input: LiveTailProgressInput): LiveTailProgress {
  const turn = readTurn(input);
  const { state, language } = turn;
  const profile = turnProfile(turn);
  const { copy, countLabel, percent } = profile === "website" ? websiteAdvance(turn) : plainAdvance(turn, profile);
  const { title, detail } = stateCopy(state, language) ?? copy;
  // Null silence counts as 0 seconds. The reassurance replaces the detail alone; the title stays.
  const preparing = state === "active" && (input.preStreamSilenceSeconds ?? 0) >= REASSURANCE_AFTER_SECONDS;
  return {
    title,
    detail: preparing ? reassurance[language] : detail,
    countLabel,
    percent: state === "completed" ? 100 : percent,
    isMeasured: state === "completed" || profile === "website" || countLabel !== null,
    profile,
    state,
    preparing,
  };
}

function readTurn(input: LiveTailProgressInput): Turn {
  const { runtimePhase = "", language = "en-US", activeTimelineItem: item } = input;
  const itemText = joined(item?.title, item?.detail, input.stickyProgressText);
  // The input is spread first so that the defaults below win over fields that are present but
  // undefined.
  return {
    ...input,
    runtimePhase,
    language,
    // A build that is being repaired isn't done, whatever its turn says.
    state: input.state === "completed" && isRepairPhase(runtimePhase) ? "active" : (input.state ?? "active"),
    seconds: Math.max(0, input.displayElapsedSeconds ?? input.elapsedSeconds ?? 0),
    itemText,
    wholeText: joined(runtimePhase, itemText),
  };
}

/**
 * Phase and item are judged apart, so that chooseProfile can let one outweigh the other.
 * Publishing with a floor of 0 and no passed build gets that far and is judged like other work.
 */
function turnProfile(turn: Turn): WorkProfile {
  const { runtimePhase, websiteChainFloor = 0, verificationStatus } = turn;
  // Anything can be published to Cloudflare: only a clone that has come far enough goes on with it.
  const belongsToClone = !isPublishingPhase(runtimePhase) || websiteChainFloor >= 48 || verificationStatus === "passed";
  if (turn.websiteRepairTurn || (isWebsiteChainAnchorPhase(runtimePhase) && belongsToClone)) return "website";
  return chooseProfile(detectProfile(runtimePhase), detectProfile(turn.itemText, turn.commandLike));
}

function websiteAdvance(turn: Turn): Advance {
  const { runtimePhase, language, seconds, wholeText, verificationStatus, websiteRepairTurn } = turn;
  const stageText = joined(runtimePhase, turn.activeTimelineItem?.title);
  // Counts matter only while files are written: a 3/5 in the text of another stage is ignored.
  const writesFiles = isProjectGenerationPhase(stageText);
  const countedPercent = writesFiles ? progressFromWebsiteProjectGenerationCount(wholeText) : null;
  const countLabel = writesFiles ? websiteProjectProgressCountLabel(wholeText, language) : null;
  const awaitingApproval = turn.state === "awaiting_approval";
  // The phase is asked before the free text. Null from both leaves the percent to the clock and
  // tells progressWithPreviousForWebsite that no stage is known, so the bar can't drop.
  const stagedPercent =
    progressFromWebsiteChainPhase({ runtimePhase, verificationStatus, awaitingApproval, countedPercent }) ??
    progressFromWebsiteClonerStage(wholeText, seconds);
  const percent = websiteRepairTurn ? 94 : (countedPercent ?? stagedPercent ?? percentOfTime(seconds));
  return {
    copy: websiteStageCopy(stageText, language, websiteRepairTurn, turn.websiteRepairRound),
    // Between two files nothing may name the count.
    countLabel: countLabel ?? (writesFiles ? (turn.previousCountLabel ?? null) : null),
    percent: progressWithPreviousForWebsite(percent, turn.previousPercent, stagedPercent, turn.websiteChainFloor),
  };
}

/**
 * The bar never falls here and rises by at most MAX_PERCENT_STEP a call: with a step of 8, a
 * previous 60 and a target of 92 it shows 68.
 */
function plainAdvance(turn: Turn, profile: WorkProfile): Advance {
  const { wholeText, language, seconds, previousPercent, modelOutput } = turn;
  const percent = progressFromCount(wholeText) ?? percentOfTime(seconds);
  const previous = Number.isFinite(previousPercent) ? Number(previousPercent) : null;
  return {
    copy: modelOutput ? outputCopy(modelOutput, language) : profileCopy(profile, language),
    countLabel: progressCountLabel(wholeText, language),
    percent: previous === null ? percent : Math.max(previous, Math.min(previous + MAX_PERCENT_STEP, percent)),
  };
}

/**
 * Leaves room at both ends of the bar: 0/10 gives 12, 6/10 gives 60 and 10/10 gives 92. Null
 * without a count, and the caller falls back to the clock.
 */
export function progressFromCount(text: string): number | null {
  const count = firstCount(text);
  return count && Math.round(12 + (count.done / count.total) * 80);
}

export function progressCountLabel(text: string, language: Language): string | null {
  const count = lastCount(text);
  return count && `${language === "zh-CN" ? "文件" : "Files"} ${count.done}/${count.total}`;
}

/** A bar for work that doesn't tell its length: it slows down and never arrives. */
const percentOfTime = (seconds: number) => Math.round(8 + 82 * (1 - Math.exp(-seconds / 90)));

/**
 * Skips missing and empty texts, so no stray spaces get into what the patterns search.
 */
const joined = (...texts: readonly (string | undefined)[]) => texts.filter(Boolean).join(" ");
