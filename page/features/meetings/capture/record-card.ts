/*
 * Draws the recorder card and the indicator in the window bar from the state of the capture, and
 * turns presses of the button into a start or a stop. A start first asks whether to transcribe,
 * then sees to the Workers AI setup if that was chosen, and only then calls startRecording. The
 * drawing functions keep no state of their own: each drawing reads phase, note and elapsed time
 * afresh.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { formatElapsed } from "../../../../shared/meetings/elapsed.ts";
import { PLUGIN_IDS } from "../../../../shared/skills/plugin-ids.ts";
import { icon } from "../../../controls/icon.ts";
import type { Assistant, Note } from "../assistant.ts";
import { noteLine } from "../note-line.ts";
import { chooseForRecording } from "../transcription-choice.ts";
import type { Capture } from "./capture.ts";
import { isBlocked, permissionsLine } from "./permissions.ts";
import { t } from "./texts.ts";

/**
 * Used for the markup and for finding the button again after a drawing, to move or check the
 * focus.
 */
const RECORD_BUTTON_ID = "meeting-record-toggle";

export function recordCard(assistant: Assistant): TemplateResult {
  const { capture, spectrum } = assistant;
  const { phase, elapsedMs, permissions } = capture;
  const isRecording = phase === "recording";
  // Each drawing gives the bars a chance to start. Once they move, the call does nothing.
  spectrum.update();
  /** A second press of Enter, while the microphone is being opened, doesn't end the recording. */
  function press(): void {
    // Acquiring and stopping match neither case, so a press is ignored then.
    if (phase === "idle") void handleMeetingRecordingChoice(assistant);
    if (phase === "recording") void capture.stopRecording();
  }
  return html`<section class="meeting-recorder" data-phase=${phase} role="group" tabindex="-1" aria-label=${t("recorder")}>
    <time class="meeting-elapsed">${formatElapsed(elapsedMs)}</time>
    ${spectrum.dom}
    <button
      id=${RECORD_BUTTON_ID}
      type="button"
      class="button ${isRecording ? "danger" : "primary"}"
      aria-busy=${capture.isActive && !isRecording}
      @click=${press}
    >
      ${icon(isRecording ? "player-stop" : "microphone")} ${t(isRecording ? "stop" : "start")}
    </button>
    ${noteLine(deriveMeetingStatusLine(capture))}
    <small>${permissionsLine(permissions)}</small>
  </section>`;
}

/** In the window bar, so that nobody forgets an open microphone. */
export function recordingIndicator({ capture, page }: Assistant): TemplateResult | typeof nothing {
  if (capture.phase !== "recording") return nothing;
  return html`<button type="button" class="meeting-indicator" @click=${() => page.open(PLUGIN_IDS.meetingAssistant)}>
    ${t("indicator")} <time>${formatElapsed(capture.elapsedMs)}</time>
  </button>`;
}

function deriveMeetingStatusLine({ phase, note, recording, permissions }: Capture): Note {
  // Outside a recording, a note goes before the phase's own text. The texts have no entry called
  // recording, hence the detour to idle.
  if (phase !== "recording" || !recording) return note ?? { text: t(phase === "recording" ? "idle" : phase) };
  // A blocked microphone is reported even while the recording runs, ahead of the line about its
  // sources.
  if (isBlocked(permissions.microphone))
    return { text: t("blocked", { status: t(permissions.microphone) }), tone: "error" };
  const { trackSources, degraded } = recording.audioCapture;
  if (trackSources.includes("system-audio")) return { text: t("recordingBoth") };
  return { text: t(degraded ? "recordingDegraded" : "recordingMicrophone") };
}

async function handleMeetingRecordingChoice(assistant: Assistant): Promise<void> {
  const choice = await chooseForRecording(assistant);
  if (choice === "cancel") return;
  const readyToRecord = (live: boolean) => {
    assistant.settings.live = live;
    assistant.draw();
    document.getElementById(RECORD_BUTTON_ID)?.focus();
  };
  // Stored before startRecording, because #record reads settings.live to decide whether a live
  // transcript is begun.
  readyToRecord(choice === "transcribe");
  if (choice === "transcribe") {
    const setup = await assistant.workersAiSetup.request({
      source: "meeting.live-transcribe",
      restore: () => readyToRecord(true),
      fallback: () => readyToRecord(false),
    });
    // No recording starts in this case. The two callbacks only set the choice and focus the
    // button, so the user begins with a press.
    if (setup === "gated") return;
  }
  await assistant.capture.startRecording();
  // The button ends the recording now, and the space bar must not press it for somebody who only started.
  const { activeElement } = document;
  if (assistant.capture.phase === "recording" && activeElement?.id === RECORD_BUTTON_ID)
    activeElement.closest("section")?.focus({ preventScroll: true });
}
