/*
 * Turns whatever was stored about the new-user tour into a complete version 2 record. Each member
 * is checked by itself, so a bad one becomes null or a fixed fallback without costing the others.
 * The defaults take the same path with nothing stored, which keeps both shapes alike.
 */
import { isRecord, isTimestamp } from "../rules.ts";

export const cloudflareTourSteps = ["authorize", "pages", "workers-ai", "configure"] as const;
export const feishuTourSteps = ["connect"] as const;
/**
 * The prefix tells which flow a step belongs to, so the list runs from "cloudflare-authorize" to
 * "feishu-connect".
 */
export const replayTourSteps = [
  ...cloudflareTourSteps.map((step) => `cloudflare-${step}` as const),
  ...feishuTourSteps.map((step) => `feishu-${step}` as const),
] as const;
export const replayOfferStatuses = ["not_applicable", "pending", "dismissed", "completed"] as const;
const rolloutVersion = "0.6.3";

export interface TourFlowProgress<Step extends string> {
  lastCompletedStep: Step | null;
  skippedAt: string | null;
}

export interface NewUserTourPreferences {
  version: 2;
  autoPromptDismissedAt: string | null;
  lastFlow: "cloudflare" | "feishu" | null;
  cloudflare: TourFlowProgress<(typeof cloudflareTourSteps)[number]>;
  feishu: TourFlowProgress<(typeof feishuTourSteps)[number]>;
  replay: {
    rolloutVersion: typeof rolloutVersion;
    offerStatus: (typeof replayOfferStatuses)[number];
    lastViewedStep: (typeof replayTourSteps)[number] | null;
    completedAt: string | null;
  };
}

export interface TourOptions {
  /** The record comes from a workbench that was in use before: its person is offered the new tour. */
  existingPersistedUser?: boolean;
}

export function createDefaultNewUserTourPreferences(): NewUserTourPreferences {
  return normalizeNewUserTourPreferences(undefined);
}

export function normalizeNewUserTourPreferences(value: unknown, options: TourOptions = {}): NewUserTourPreferences {
  const stored = isRecord(value) ? value : {};
  // A replay is read from a version 2 record alone. With `existingPersistedUser`, a version 1
  // record comes out as version 2 with "pending"; the next pass then keeps that status instead of
  // deciding anew.
  const replay = isRecord(stored.replay) && stored.version === 2 ? stored.replay : undefined;
  return {
    version: 2,
    autoPromptDismissedAt: timeOrNull(stored.autoPromptDismissedAt),
    lastFlow: oneOf(["cloudflare", "feishu"], stored.lastFlow),
    cloudflare: flowProgress(cloudflareTourSteps, stored.cloudflare),
    feishu: flowProgress(feishuTourSteps, stored.feishu),
    replay: {
      rolloutVersion,
      offerStatus: replay
        ? (oneOf(replayOfferStatuses, replay.offerStatus) ?? "not_applicable")
        : offerToOlderRecord(stored, options),
      lastViewedStep: oneOf(replayTourSteps, replay?.lastViewedStep),
      completedAt: timeOrNull(replay?.completedAt),
    },
  };
}

/**
 * An absent record counts as older too, since its version is undefined. A version 2 record without
 * a usable replay gets "not_applicable", whatever the options say.
 */
function offerToOlderRecord(stored: Record<string, unknown>, options: TourOptions) {
  return stored.version !== 2 && options.existingPersistedUser === true ? "pending" : "not_applicable";
}

function flowProgress<Step extends string>(steps: readonly Step[], value: unknown): TourFlowProgress<Step> {
  const stored = isRecord(value) ? value : {};
  return { lastCompletedStep: oneOf(steps, stored.lastCompletedStep), skippedAt: timeOrNull(stored.skippedAt) };
}

/**
 * Compares strictly, without trimming or changing case: " pages" gives null.
 */
function oneOf<Value extends string>(values: readonly Value[], value: unknown): Value | null {
  return values.find((known) => known === value) ?? null;
}

function timeOrNull(value: unknown): string | null {
  return isTimestamp(value) ? value : null;
}
