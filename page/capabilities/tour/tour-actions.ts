// What the buttons of the setup and of the replay do.
import type { NewUserTourPreferences } from "../../../shared/preferences/new-user-tour.ts";
import type { CloudflareConfig, WorkersAiSettings } from "../../../shared/publishing/cloudflare.ts";
import type { TourFlow } from "../connection-reads.ts";
import type { TourController } from "./tour-controller.ts";
import type { TourAction } from "./tour-dialog.ts";
import {
  adjacentReplayStep,
  nextNewUserTourReplayPreferences,
  type ProgressAction,
  type ReplayAction,
  type ReplayStep,
  replayStartStep,
  type TourPatch,
} from "./tour-progress.ts";

/** One opening of the tour. An action that outlives it changes only this record, which nobody draws any more. */
export interface TourView {
  /**
   * Decides what closing means: in setup it records a dismissal, in a replay it touches the
   * replay's offer alone.
   */
  mode: "setup" | "replay";
  offerOnly: boolean;
  flow: TourFlow;
  replayStep: ReplayStep;
  /** The last authorization didn't end authorized. */
  awaitingAuthorizationCheck: boolean;
  isClosed: boolean;
}

/**
 * The saved side of the progress. The controller holds a working copy, which is put back to what
 * is stored here when a save fails.
 */
export interface TourStore {
  stored(): NewUserTourPreferences;
  /** Rejects when the host refuses. */
  save(patch: TourPatch): Promise<unknown>;
}

/**
 * Partial, because the actions of a contextual gate have no entry here. The form matters to
 * "configure-workers-ai" alone.
 */
export type TourActions = Partial<Record<TourAction, (form: WorkersAiSettings) => unknown>>;

export function tourActions(view: TourView, controller: TourController, store: TourStore): TourActions {
  async function persistTourProgress(action: ProgressAction): Promise<void> {
    try {
      // The controller takes the step into its own preferences first and hands back the patch,
      // which is then saved.
      await store.save(controller.applyProgress(action, new Date().toISOString()));
    } catch (error) {
      // Undoes the step that was applied above, so that the tour doesn't run ahead of what is
      // saved. The error still reaches the caller.
      controller.setPreferences(store.stored());
      throw error;
    }
  }

  const persistReplay = (action: ReplayAction) =>
    store.save(nextNewUserTourReplayPreferences(store.stored(), action, new Date().toISOString()));

  async function chooseFlow(flow: TourFlow): Promise<void> {
    // The save comes first: when it fails, the view stays on the card where the flow was chosen.
    await persistTourProgress({ type: "chooseFlow", flow });
    Object.assign(view, { flow, offerOnly: false });
  }

  async function takeAuthorization({ authStatus }: CloudflareConfig): Promise<void> {
    view.awaitingAuthorizationCheck = authStatus !== "authorized";
    // Recorded only while no Cloudflare step is. Authorizing again after "configure" would
    // otherwise set the progress back to "authorize".
    const isFirstStep = authStatus === "authorized" && !controller.preferences().cloudflare.lastCompletedStep;
    if (isFirstStep) await persistTourProgress({ type: "completeStep", flow: "cloudflare", step: "authorize" });
  }

  async function navigateNewUserTourReplay(direction: "next" | "back"): Promise<void> {
    const step = adjacentReplayStep(view.replayStep, direction);
    // Before the first step and after the last there is no neighbour, so nothing is saved and the
    // card stays.
    if (!step) return;
    await persistReplay({ type: "viewStep", step });
    view.replayStep = step;
  }

  return {
    async dismiss() {
      // Starting a replay already turns its offer to "dismissed". Closing one halfway therefore
      // saves nothing, and the last viewed step remains for the next time.
      if (view.mode === "setup") await persistTourProgress({ type: "dismiss" });
      else if (store.stored().replay.offerStatus === "pending") await persistReplay({ type: "dismissOffer" });
    },
    "choose-cloudflare": () => chooseFlow("cloudflare"),
    "choose-feishu": () => chooseFlow("feishu"),
    "show-offer": () => Object.assign(view, { offerOnly: true }),
    async "skip-flow"() {
      await persistTourProgress({ type: "skipFlow", flow: view.flow });
      view.isClosed = true;
    },

    "authorize-cloudflare": () => controller.authorizeCloudflare().then(takeAuthorization),
    async "check-cloudflare"() {
      // When the check rejects, the line that clears the flag isn't reached, and the button goes
      // on offering the check.
      await takeAuthorization(await controller.checkCloudflare());
      // A check that found nothing leads back to the authorization, or there would be no way to try again.
      view.awaitingAuthorizationCheck = false;
    },
    "confirm-pages": () => persistTourProgress({ type: "completeStep", flow: "cloudflare", step: "pages" }),
    async "open-workers-ai"() {
      // The controller already applies this step to its own copy once the page has opened. The
      // call after it is what saves the step.
      await controller.openWorkersAi();
      await persistTourProgress({ type: "completeStep", flow: "cloudflare", step: "workers-ai" });
    },
    "reopen-workers-ai": controller.openWorkersAi,
    async "configure-workers-ai"(form) {
      // A failed test rejects here, so the step isn't recorded as completed.
      await controller.testWorkersAi(form);
      await persistTourProgress({ type: "completeStep", flow: "cloudflare", step: "configure" });
    },
    async "connect-feishu"() {
      await controller.connectFeishu();
      await persistTourProgress({ type: "completeStep", flow: "feishu", step: "connect" });
    },

    async "start-replay"() {
      await persistReplay({ type: "start" });
      // Yields the step that the start has just saved: the patch keeps the last viewed step of an
      // unfinished replay, and a completed one goes back to "cloudflare-authorize".
      Object.assign(view, { offerOnly: false, replayStep: replayStartStep(store.stored()) });
    },
    "replay-next": () => navigateNewUserTourReplay("next"),
    "replay-back": () => navigateNewUserTourReplay("back"),
    async "replay-complete"() {
      await persistReplay({ type: "complete" });
      view.isClosed = true;
    },
  };
}
