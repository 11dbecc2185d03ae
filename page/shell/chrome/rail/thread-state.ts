import { render as draw, html, nothing } from "lit-html";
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
} from "./state-labels.ts";

/** Tells in the rail what the viewed thread is doing, what holds it up, and what the user can do about it. */
export function drawThreadState(): void {
  const isShown = state.activeSessionId !== null && el.harnessRail.classList.contains("agent-office-active");
  el.threadControls.classList.toggle("hidden", !isShown);
  if (!isShown) return;
  const { currentPhase, nextStep, blockingReason } = state.runtimeSummary ?? {};
  draw(
    html`<h2 role="status">${threadControlsSummary()}</h2>
      <p>${translated(currentPhase || "Draft")} · ${translated(nextStep || "Describe the first task.")}</p>
      ${
        blockingReason
          ? html`<p class="blocking"><i class="ti ti-alert-triangle" aria-hidden="true"></i> ${translated(blockingReason)}</p>`
          : nothing
      }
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

interface ThreadControl {
  name: "pause" | "resume" | "status" | "history" | "rewind" | "complete" | "fail";
  icon: string;
  disabled?: boolean;
  run(): unknown;
}

function threadControls(): ThreadControl[] {
  const lifecycle = state.session?.lifecycleState;
  const isPaused = lifecycle === "paused";
  const waits = lifecycle === "awaiting_approval" || lifecycle === "awaiting_authorization";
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
