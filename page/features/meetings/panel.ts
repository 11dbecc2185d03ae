/*
 * Puts the meeting assistant on the page and ties it to the host, the account and the window. One
 * `Assistant` holds the state. Whatever changes it calls `draw`, which renders the recording
 * indicator and, while the panel is open, the cards from that state. The host's events and the
 * window's listeners are set up once in `mount` and go on working while the panel is hidden.
 */
import { html, render } from "lit-html";
import { PLUGIN_IDS } from "../../../shared/skills/plugin-ids.ts";
import { documentationForPlugin } from "../../../shared/window/documentation-pages.ts";
import { icon } from "../../controls/icon.ts";
import { panelHead } from "../../controls/panels/panel-head.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { Assistant } from "./assistant.ts";
import { recordCard, recordingIndicator } from "./capture/record-card.ts";
import { followHostTranscription } from "./files/transcribe-file.ts";
import { uploadCard } from "./files/upload.ts";
import { libraryCard } from "./library/library-card.ts";
import { refreshMicDevices, setupCard } from "./setup-card.ts";
import { t } from "./texts.ts";
import { followNewestText, transcriptCard } from "./transcript/transcript-card.ts";
import "./panel.css";

export function mount(root: HTMLElement, page: PanelServices): Panel {
  // `draw` is hoisted and can be passed here, but it reads `assistant`, `indicator` and
  // `isDrawing`, which don't exist yet. Calling it from within the constructor would throw.
  const assistant = new Assistant(page, draw);
  const { library, player, capture } = assistant;
  const indicator = page.addWindowBarPlace();
  let isDrawing = false;

  page.api.onMeetingTranscribeProgress((progress) => followHostTranscription(assistant, progress));
  page.api.onMeetingSaveAndStop(() => void capture.stopRecording());
  page.api.onLlmWikiPromotionEnd(() => void library.refreshLibraryList());
  // After a logout the gate covers the indicator and the stop button. A key that merely expires ends no meeting.
  page.accountChanged.on((account) => {
    if (account?.connection.status === "unconfigured") void capture.stopRecording();
  });
  // The user may have changed the folders or the system's permissions meanwhile.
  window.addEventListener("focus", () => {
    // During a capture only the permissions are read again; the list is left alone until the work
    // is over.
    if (capture.isActive) void capture.readPermissions();
    else if (assistant.isOpen && !assistant.isWorking) void library.refreshLibraryList();
  });
  document.addEventListener("visibilitychange", () => document.hidden && player.resetPlayback());

  function draw(): void {
    // Removing the focused name field fires its "blur" in the middle of a drawing.
    if (isDrawing) {
      // The microtask runs once the current drawing has ended. It reads the state afresh, so the
      // change that asked for it is shown.
      queueMicrotask(draw);
      return;
    }
    isDrawing = true;
    try {
      // Drawn before the check for an open panel, since a recording goes on when the panel is
      // hidden and has to stay visible.
      render(recordingIndicator(assistant), indicator);
      if (!assistant.isOpen) return;
      render(
        html`${head(page)}
          <div class="meeting-assistant">
            <div class="meeting-controls">${setupCard(assistant)} ${recordCard(assistant)} ${uploadCard(assistant)}</div>
            <div class="meeting-content">${transcriptCard(assistant)} ${libraryCard(assistant)}</div>
          </div>`,
        root,
      );
      followNewestText(assistant, root);
    } finally {
      // Needed even when a template throws: with the flag left set, each later `draw` would only
      // queue itself again, without end.
      isDrawing = false;
    }
  }

  return {
    render: draw,
    show() {
      // Has to be set first, as `draw` leaves out the cards while it is false.
      assistant.isOpen = true;
      void library.refreshLibraryList();
      // The refresh opens a microphone for a moment, so it is left out while one is in use.
      if (!capture.isActive) void refreshMicDevices(assistant);
    },
    hide() {
      // Set before the playback is reset, so the drawing that this causes touches only the
      // indicator. A running capture isn't stopped.
      assistant.isOpen = false;
      assistant.workersAiSetup.invalidate();
      player.resetPlayback();
    },
  };
}

function head(page: PanelServices) {
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "microphone",
    helpPage: documentationForPlugin(PLUGIN_IDS.meetingAssistant),
    tools: html`<button type="button" class="button quiet small" @click=${page.back}>${icon("arrow-left")} ${t("back")}</button>`,
    close: page.close,
  });
}
