/**
 * Plays a video once, muted and from its beginning, and resolves a promise however that ends. The
 * "ended" and "error" events, the time limit, a rejected start and cancel all lead to complete,
 * where the first to arrive wins: it aborts a signal that removes the listeners and turns later
 * calls into no-ops. The same signal stops a start that is still waiting for the window. Reports
 * go out on the way, and one that throws doesn't disturb the playback.
 */
const longestPlaybackMs = 8_000;

export interface OpeningVideoReport {
  event:
    | "opening_video_started"
    | "opening_video_ended"
    | "opening_video_failed"
    | "opening_video_timeout"
    | "opening_video_cancelled";
  /** Since playing was started. */
  elapsedMs: number;
  currentTime: number;
  duration: number | null;
  readyState: number;
  errorCode?: number;
  errorName?: string;
}

export interface OpeningVideoOptions {
  report?(report: OpeningVideoReport): void;
  /** Playing starts only once the user can see it. */
  waitForPresentation?(): Promise<void>;
}

export interface OpeningPlayback {
  /** Never rejects: whatever goes wrong ends the playback. */
  finished: Promise<void>;
  cancel(): void;
}

export function playAccountOpeningVideo(
  video: HTMLVideoElement,
  { report, waitForPresentation }: OpeningVideoOptions = {},
): OpeningPlayback {
  const { promise: finished, resolve: finish } = Promise.withResolvers<void>();
  const listening = new AbortController();
  const { signal } = listening;
  // Counts from here until start sets it again, so a playback cancelled while it waits still
  // reports an elapsed time.
  let startedAt = performance.now();
  let timeLimit: ReturnType<typeof setTimeout> | undefined;

  function tell(event: OpeningVideoReport["event"], errorName?: string): void {
    const { currentTime, duration, readyState, error } = video;
    try {
      report?.({
        event,
        elapsedMs: Math.round(performance.now() - startedAt),
        currentTime,
        duration: Number.isFinite(duration) ? duration : null,
        readyState,
        ...(error && { errorCode: error.code }),
        ...(errorName && { errorName }),
      });
    } catch {
      // Reports are only diagnostics, so a failed one is ignored.
    }
  }

  function complete(event: OpeningVideoReport["event"], errorName?: string): void {
    if (signal.aborted) return;
    // Comes before pause and the report, so that nothing these set off can complete the playback a
    // second time.
    listening.abort();
    clearTimeout(timeLimit);
    video.pause();
    // The last report goes out before `finished` resolves, so whoever awaits it finds the reports
    // complete.
    tell(event, errorName);
    finish();
  }

  async function start(): Promise<void> {
    await waitForPresentation?.();
    // The playback may have been cancelled during the wait; without this check it would start
    // after `finished` had resolved.
    if (signal.aborted) return;
    startedAt = performance.now();
    // Set only after the wait, so time spent in a hidden window doesn't use up the limit. The last
    // argument is handed to complete as its event.
    timeLimit = setTimeout(complete, longestPlaybackMs, "opening_video_timeout");
    video.muted = true;
    video.currentTime = 0;
    await video.play();
  }

  video.addEventListener("ended", () => complete("opening_video_ended"), { signal });
  video.addEventListener("error", () => complete("opening_video_failed"), { signal });
  video.addEventListener("playing", () => tell("opening_video_started"), { signal, once: true });
  // Catches a rejected wait as well as a rejected play(). Pausing in complete can make a pending
  // play() reject too, and that late failure is dropped because the signal is already aborted.
  start().catch((error) => complete("opening_video_failed", (error as Error | undefined)?.name || "UnknownError"));
  return { finished, cancel: () => complete("opening_video_cancelled") };
}

/** Waits until the window can be seen and has drawn what is in it. */
export async function waitForOpeningVideoPresentation({ ownerDocument }: HTMLVideoElement): Promise<void> {
  // Checked again after each change, since the event also fires when the window is hidden.
  while (ownerDocument.visibilityState !== "visible") {
    await new Promise((shown) => ownerDocument.addEventListener("visibilitychange", shown, { once: true }));
  }
  const view = ownerDocument.defaultView;
  // Frame callbacks run before their frame is painted, so the second one shows that the first
  // frame has been through. A document without a window skips this.
  for (let frame = 0; view && frame < 2; frame++) await new Promise((drawn) => view.requestAnimationFrame(drawn));
}
