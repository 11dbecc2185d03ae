/*
 * Draws the thread's summary, a failure reason, two signals and the control buttons into the agent
 * office rail. The labels come from state-labels, and the buttons hand their work to `neighbours`.
 * Each draw also starts a connectivity check, which asks the host only when the thread or its
 * lifecycle has changed and then draws again. `connectivityReadAt` links the two and keeps them
 * from calling each other endlessly.
 */
import { render as draw, html, nothing } from "lit-html";
import { awaitsUser } from "../../../../shared/session/progress/runtime-summary.ts";
import { translated } from "../../../texts/fixed-texts.ts";
import { el } from "../../elements.ts";
import { state } from "../../state.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";
import {
  isThreadControlInFlight,
  providerConnectivityLabel,
  systemRuntimeLabel,
  threadControlsSummary,
  threadHasFailed,
  threadLifecycle,
} from "./state-labels.ts";

/**
 * The thread and lifecycle for which connectivity was last requested. It is null while the
 * controls are hidden, so showing them again causes a fresh read.
 */
let connectivityReadAt: string | null = null;

/** A sign-in or a turn changes what the host knows of the model, so it is read whenever the rail tells something new. */
async function refreshConnectivity(): Promise<void> {
  const moment = `${state.activeSessionId} ${state.session?.lifecycleState}`;
  if (moment === connectivityReadAt) return;
  // Set before the request starts. Draws during the wait, and the one at the end of this function,
  // then find the same moment and return; set later, each answer would start another request.
  connectivityReadAt = moment;
  try {
    state.diagnostics = await corvantaApi.getDiagnostics();
  } catch (error) {
    // The label keeps what was read last.
    console.error("The model's connectivity could not be read:", error);
  }
  // Runs after a failed read as well. If a later draw has asked for another moment or hidden the
  // controls, this one leaves the drawing alone, though the diagnostics it received are kept.
  if (moment === connectivityReadAt) drawThreadState();
}

/** Tells in the rail what the viewed thread is doing, what holds it up, and what the user can do about it. */
export function drawThreadState(): void {
  // syncRightRail sets this class, so it has to run first for the controls to follow the rail's
  // present mode.
  const isShown = state.activeSessionId !== null && el.harnessRail.classList.contains("agent-office-active");
  el.threadControls.classList.toggle("hidden", !isShown);
  if (!isShown) {
    connectivityReadAt = null;
    return;
  }
  void refreshConnectivity();
  draw(
    html`<h2 aria-live="polite">${threadControlsSummary()}</h2>
      ${failureReason()}
      <footer>
        <dl>
          <dt>${t("signal.model")}</dt>
          <dd>${providerConnectivityLabel()}</dd>
          <dt>${t("signal.system")}</dt>
          <dd><button type="button" class="status-entry" @click=${() => neighbours.openStatusEntry()}>${systemRuntimeLabel()}</button></dd>
        </dl>
        <div>${threadControls().map(controlButton)}</div>
      </footer>`,
    el.threadControls,
  );
}

/** Folded, since it is often a program's or a service's own text, in any language. */
function failureReason() {
  // A cancelled turn shows no reason even if one is recorded, and an empty reason draws nothing.
  const reason = threadHasFailed() && state.runtimeSummary?.blockingReason;
  if (!reason) return nothing;
  return html`<details class="disclosure failure-reason">
    <summary><i class="ti ti-chevron-right" aria-hidden="true"></i>${t("failureReason")}</summary>
    <p>${translated(reason)}</p>
  </details>`;
}

interface ThreadControl {
  name: "pause" | "resume" | "status" | "history" | "rewind" | "complete" | "fail";
  icon: string;
  disabled?: boolean;
  run(): unknown;
}

/**
 * Pause and resume follow the lifecycle: a paused thread can only be resumed, and an active one
 * without a pending approval can only be paused. While a cancellation of this thread is in flight,
 * both are disabled. The remaining controls stay enabled in any state.
 */
function threadControls(): ThreadControl[] {
  const lifecycle = threadLifecycle();
  const isPaused = lifecycle === "paused";
  const waits = awaitsUser(lifecycle);
  const isChanging = isThreadControlInFlight();
  const cannotPause = isChanging || isPaused || waits || state.pendingApproval !== null;
  return [
    {
      name: "pause",
      icon: "player-pause",
      disabled: cannotPause,
      run: () => neighbours.handleSessionExecutionControl("pause"),
    },
    {
      name: "resume",
      icon: "player-play",
      disabled: isChanging || !(isPaused || waits),
      run: () => neighbours.handleSessionExecutionControl("resume"),
    },
    command("status", "info-circle"),
    command("history", "history"),
    command("rewind", "arrow-back-up"),
    command("complete", "circle-check"),
    command("fail", "circle-x"),
  ];
}

/**
 * The name serves both as the slash command and as the end of the text key: "rewind" submits
 * `/rewind` and is labelled by `threadControl.rewind`. Renaming one therefore changes both.
 */
const command = (name: ThreadControl["name"], icon: string): ThreadControl => ({
  name,
  icon,
  run: () => neighbours.submitControlCommand(`/${name}`),
});

const controlButton = ({ name, icon, disabled = false, run }: ThreadControl) =>
  html`<button
    type="button"
    class="icon-button small"
    aria-label=${t(`threadControl.${name}`)}
    data-tooltip=${t(`threadControl.${name}`)}
    ?disabled=${disabled}
    @click=${run}
  >
    <i class="ti ti-${icon}" aria-hidden="true"></i>
  </button>`;
