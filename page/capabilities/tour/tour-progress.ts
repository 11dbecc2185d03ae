// The patches with which the tour's progress is saved. The host merges them member by member.
import type { DesktopPreferencesChange } from "../../../shared/preferences/desktop-preferences.ts";
import { type NewUserTourPreferences, replayTourSteps } from "../../../shared/preferences/new-user-tour.ts";
import type { TourFlow } from "../connection-reads.ts";
import type { CloudflareStep } from "./tour-state.ts";

/**
 * The tour's part of a preferences change, without the case in which that part is absent.
 */
export type TourPatch = NonNullable<DesktopPreferencesChange["newUserTour"]>;
export type ReplayStep = (typeof replayTourSteps)[number];

/**
 * Ties each flow to its own steps, so a Feishu "completeStep" can't name a Cloudflare step.
 */
export type ProgressAction =
  | { type: "dismiss" }
  | { type: "chooseFlow" | "skipFlow"; flow: TourFlow }
  | { type: "completeStep"; flow: "cloudflare"; step: CloudflareStep }
  | { type: "completeStep"; flow: "feishu"; step: "connect" };

export type ReplayAction = { type: "dismissOffer" | "start" | "complete" } | { type: "viewStep"; step: ReplayStep };

/**
 * Each patch names just the members that change. Completing "pages" gives { cloudflare: {
 * lastCompletedStep: "pages" } }, which leaves Feishu and an earlier skip as they were.
 */
export function nextNewUserTourPreferences(action: ProgressAction, now: string): TourPatch {
  switch (action.type) {
    case "dismiss":
      return { autoPromptDismissedAt: now };
    case "chooseFlow":
      return { lastFlow: action.flow };
    case "completeStep":
      return { [action.flow]: { lastCompletedStep: action.step } };
    case "skipFlow":
      return { [action.flow]: { skippedAt: now } };
  }
}

/**
 * Needs the current preferences for "start" alone, where they decide the step to begin with.
 */
export function nextNewUserTourReplayPreferences(
  current: NewUserTourPreferences,
  action: ReplayAction,
  now: string,
): TourPatch {
  switch (action.type) {
    case "dismissOffer":
      return { replay: { offerStatus: "dismissed" } };
    case "start":
      // The start step is worked out while the old completion time is still in hand. Clearing that
      // time in the same patch makes the replay count as unfinished, so it can be resumed.
      return { replay: { offerStatus: "dismissed", lastViewedStep: replayStartStep(current), completedAt: null } };
    case "viewStep":
      return { replay: { lastViewedStep: action.step } };
    case "complete":
      // The last viewed step stays stored, but the completion time makes the next start ignore it.
      return { replay: { offerStatus: "completed", completedAt: now } };
  }
}

/** A replay goes on where it was left; one that was completed begins anew. */
export function replayStartStep({ replay }: NewUserTourPreferences): ReplayStep {
  return (replay.completedAt ? null : replay.lastViewedStep) ?? "cloudflare-authorize";
}

export function adjacentReplayStep(step: ReplayStep, direction: "next" | "back"): ReplayStep | undefined {
  // Relies on an array giving undefined outside its range: going back from index 0 reads index -1,
  // and going on from the last step reads one past the end.
  return replayTourSteps[replayTourSteps.indexOf(step) + (direction === "next" ? 1 : -1)];
}
