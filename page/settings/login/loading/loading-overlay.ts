/// <reference types="vite/client" />

import { render as draw, html } from "lit-html";
import darkClip from "../../../../resources/opening/opening-dark.webm?url";
import lightClip from "../../../../resources/opening/opening-light.webm?url";
import type { LoginState } from "../account/login-state.ts";
import { t } from "../texts.ts";
import { wordmark } from "../wordmark.ts";
import { type OpeningPlayback, playAccountOpeningVideo, waitForOpeningVideoPresentation } from "./opening-video.ts";

/** Shorter than this, the overlay would only flash. */
const ACCOUNT_LOADING_MIN_MS = 600;

export interface AccountLoading {
  beginAccountLoading(): void;
  startAccountOpeningVideo(): void;
  /** Waits until the opening has been seen; the overlay goes when the caller clears its pending flag and renders. */
  finishAccountLoading(success: boolean): Promise<void>;
  renderAccountLoadingOverlay(): void;
}

/** Covers the window while the account is restored or connected. */
export function createAccountLoading(overlay: HTMLElement, state: LoginState): AccountLoading {
  let playback: OpeningPlayback | null = null;
  let isVideoVisible = false;
  let clip = darkClip;

  function renderAccountLoadingOverlay(): void {
    const isLoading = state.accountBootstrapPending || state.accountConnectPending;
    overlay.classList.toggle("hidden", !isLoading);
    overlay.ariaHidden = String(!isLoading);
    overlay.ariaBusy = String(isLoading);
    // What it showed last stays while it fades.
    if (isLoading) drawContent();
  }

  function drawContent(): void {
    // The clip begins with the mark alone and ends with the name beside it; what stands in for it does too.
    const hasPlayed = playback !== null && overlay.querySelector("video")?.ended;
    if (!playback) clip = document.documentElement.dataset.theme === "light" ? lightClip : darkClip;
    draw(
      html`<video
          id="account-opening-video"
          src=${clip}
          preload="auto"
          playsinline
          .muted=${true}
          ?hidden=${!isVideoVisible}
        ></video>
        <div id="account-loading-fallback" class=${hasPlayed ? "opened" : ""} ?hidden=${isVideoVisible}>
          ${wordmark()}
          <span class="ring"></span>
          <span class="unseen">${t("login.entering")}</span>
        </div>`,
      overlay,
    );
  }

  function startAccountOpeningVideo(): void {
    if (playback || document.documentElement.hasAttribute("data-reduce-motion")) return;
    drawContent();
    const source = state.accountConnectPending ? "key-login" : "restored-login";
    log({ event: "opening_video_requested", source });
    const video = overlay.querySelector("video") as HTMLVideoElement;
    playback = playAccountOpeningVideo(video, {
      report(report) {
        log(report);
        // Before that there is no picture in it.
        if (report.event !== "opening_video_started") return;
        isVideoVisible = true;
        drawContent();
      },
      waitForPresentation: () => waitForOpeningVideoPresentation(video),
    });
    void playback.finished.then(() => {
      isVideoVisible = false;
      renderAccountLoadingOverlay();
    });
  }

  return {
    beginAccountLoading() {
      state.accountLoadingStartedAt = performance.now();
    },
    startAccountOpeningVideo,
    async finishAccountLoading(success) {
      if (!success) playback?.cancel();
      await playback?.finished;
      if (state.accountLoadingStartedAt === null) return;
      const shown = performance.now() - state.accountLoadingStartedAt;
      if (shown < ACCOUNT_LOADING_MIN_MS) {
        await new Promise((passed) => setTimeout(passed, ACCOUNT_LOADING_MIN_MS - shown));
      }
      state.accountLoadingStartedAt = null;
      playback = null;
    },
    renderAccountLoadingOverlay,
  };
}

function log(record: object): void {
  console.info(`[account-opening] ${JSON.stringify(record)}`);
}
