// The dialog's owner: it shows the tour or the held gate, and runs one action at a time.

import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import type { WorkersAiSettings } from "../../../shared/publishing/cloudflare.ts";
import { progressLine } from "../../controls/content/progress.ts";
import { showToast } from "../../controls/floating/toasts.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { createConnectionReads } from "../connection-reads.ts";
import { deriveContextualCapabilityTruth } from "../gates/capability-truth.ts";
import { gateActions } from "../gates/gate-actions.ts";
import { renderContextualCapabilityGate } from "../gates/gate-card.ts";
import { createContextualCapabilityGateController } from "../gates/gate-controller.ts";
import { sanitizeNewUserTourError } from "./mask-secrets.ts";
import { t } from "./texts.ts";
import { type TourActions, type TourStore, type TourView, tourActions } from "./tour-actions.ts";
import { replayCard, replayOffer, setupCard, setupOffer } from "./tour-cards.ts";
import { createNewUserTourController, type TourApi } from "./tour-controller.ts";
import { createTourDialog, type TourAction, type TourCard } from "./tour-dialog.ts";
import { replayStartStep } from "./tour-progress.ts";
import { shouldShowLegacyReplayOffer, shouldShowNewUserTourDiscovery } from "./tour-state.ts";
import { contextualWorkersAiDefaultsFromConfig } from "./workers-ai-steps.ts";

export type NewUserTour = ReturnType<typeof createNewUserTour>;

/**
 * A held gate and a tour view share one dialog, one pending action and one error. Whoever changes
 * these must render afterwards, because nothing watches them.
 */
export function createNewUserTour(
  root: HTMLElement,
  api: TourApi &
    Pick<CorvantaApi, "cfConnectorCancel" | "hasFeishuClient" | "hasFeishuLogin" | "onCfRuntimeInstalling">,
  store: TourStore,
) {
  const reads = createConnectionReads(api);
  // The reads are spread last, so where both have a call of the same name the controller uses the
  // one from `reads`.
  const controller = createNewUserTourController({ ...api, ...reads }, store.stored());
  const dialog = createTourDialog(root, runNewUserTourAction);
  const actions = createLatestOnlyGuard();
  let view: TourView | null = null;
  // Kept from the latest loadTruth, because the card of a gate is drawn synchronously and can't
  // wait for the config.
  let gateDefaults = contextualWorkersAiDefaultsFromConfig(null);
  let pending: TourAction | null = null;
  let error = "";
  let isInstalling = false;
  api.onCfRuntimeInstalling((isOn) => {
    isInstalling = isOn;
    renderNewUserTour();
  });

  const gates = createContextualCapabilityGateController({
    // The three reads run side by side, and one failure rejects the whole check. The form defaults
    // come from the same config as the truth, so the card and the decision agree.
    async loadTruth() {
      const [config, connections, hasFeishuLogin] = await Promise.all([
        reads.cfGetConfig(),
        reads.agendaGetConnections(),
        reads.hasFeishuLogin(),
      ]);
      gateDefaults = contextualWorkersAiDefaultsFromConfig(config);
      return { ...deriveContextualCapabilityTruth(config, connections), hasFeishuLogin };
    },
    // Drops a tour that stands open, together with its running action, and draws the gate. The
    // focus comes last, when the card is there to take it.
    open() {
      show(null);
      dialog.focus();
    },
    // A tour that stands open is none of an ending gate's business.
    clearTransient: () => view ?? show(null),
  });

  function currentCard(): TourCard | null {
    const { missing } = reads;
    // A gate goes before a tour, so a tour can appear only once no gate is held.
    const gate = gates.getState();
    if (gate) return renderContextualCapabilityGate(gate, gateDefaults, missing);
    if (!view) return null;
    const { mode, offerOnly, awaitingAuthorizationCheck } = view;
    if (offerOnly) return mode === "setup" ? setupOffer() : replayOffer();
    const context = {
      awaitingAuthorizationCheck,
      missing,
      defaults: contextualWorkersAiDefaultsFromConfig(controller.config()),
    };
    return mode === "setup"
      ? setupCard(view.flow, controller.state(), context)
      : replayCard(view.replayStep, controller.state(), context);
  }

  function renderNewUserTour(): void {
    // The view is handed to the tour's actions, and one that has been marked closed is dropped
    // here, at the next render.
    if (view?.isClosed) view = null;
    const card = currentCard();
    dialog.render(
      card && pending && isInstalling ? { ...card, detail: progressLine({ text: t("installing") }) } : card,
      pending,
      error,
    );
  }

  /** Gives up the running action, and shows a tour or, with null, only what the gates hold. */
  function show(next: TourView | null): void {
    // Otherwise the next operation would wait minutes for an authorization that nobody finishes.
    if (pending === "authorize-cloudflare") api.cfConnectorCancel().catch(reportError);
    // An action that still runs can't be stopped, but from here on its isCurrent() is false: it
    // neither writes its error into the new card nor clears the pending state of a later action.
    actions.invalidate();
    view = next;
    pending = null;
    error = "";
    renderNewUserTour();
  }

  async function runNewUserTourAction(action: TourAction, form?: WorkersAiSettings): Promise<void> {
    // A second action is ignored while one runs. Closing is let through, or a long authorization
    // would hold the dialog.
    if (pending && action !== "dismiss") return;
    const gate = gates.getState();
    // Chosen before show(null) clears the view below. Otherwise dismissing a tour would find an
    // empty table, and its own dismiss action would never run.
    const table: TourActions = gate
      ? gateActions(gate, gates, controller)
      : view
        ? tourActions(view, controller, store)
        : {};
    if (action === "dismiss") show(null);
    // Has to follow show(null), whose invalidate would otherwise make this action outdated from
    // the start.
    const isCurrent = actions.begin();
    pending = action;
    error = "";
    renderNewUserTour();
    try {
      await table[action]?.(form!);
    } catch (failure) {
      // When nothing is left of the message, a general text stands in, with its own wording for a
      // replay that didn't start.
      const message = sanitizeNewUserTourError(failure) || t(action === "start-replay" ? "replayFailed" : "loadFailed");
      // The card of a gate has gone by the time its feature resumes.
      if (action === "dismiss" || action.endsWith("-contextual-gate")) showToast(message, "danger");
      else if (isCurrent()) error = message;
    }
    // Whatever overtook this action has already set `pending` and rendered; clearing it here would
    // unlock the buttons too early.
    if (!isCurrent()) return;
    pending = null;
    renderNewUserTour();
  }

  function openNewUserTour(mode: TourView["mode"]): TourView {
    const stored = store.stored();
    // Comes first because the recommended flow below is derived from the controller's preferences.
    controller.setPreferences(stored);
    // A gate that was still held would be drawn in place of the tour.
    gates.cancel();
    const flow = stored.lastFlow ?? controller.state().recommendedFlow;
    const opened = {
      mode,
      flow,
      offerOnly: true,
      replayStep: replayStartStep(stored),
      awaitingAuthorizationCheck: false,
      isClosed: false,
    };
    show(opened);
    return opened;
  }

  return {
    gates,
    reads,
    setPreferences: controller.setPreferences,
    render: renderNewUserTour,

    /** Shows the offer that is due, and leaves the focus in the composer. Rejects when the connections can't be read. */
    async offerAfterLogin(): Promise<void> {
      await controller.load();
      // A gate that was opened while the connections loaded keeps the dialog.
      if (gates.getSource()) return;
      if (shouldShowLegacyReplayOffer(store.stored())) openNewUserTour("replay");
      else if (shouldShowNewUserTourDiscovery(store.stored(), controller.state())) openNewUserTour("setup");
    },

    async openNewUserTourFromSettings(): Promise<void> {
      // Opens before the connections are loaded, so the user sees the dialog at once.
      const opened = openNewUserTour("replay");
      dialog.focus();
      const isLoaded = await controller.load().then(
        () => true,
        () => false,
      );
      // Compares the object itself: if the tour was closed, replaced or opened a second time
      // during the load, this call has nothing more to do.
      if (view !== opened) return;
      if (isLoaded) return runNewUserTourAction("start-replay");
      error = t("loadFailed");
      renderNewUserTour();
    },
  };
}
