type Timer = ReturnType<typeof setTimeout>;

export interface ThrottledRefreshOptions {
  run(): void;
  intervalMs: number;
  now?(): number;
  setTimer?(callback: () => void, delayMs: number): Timer;
  clearTimer?(timer: Timer): void;
}

export interface ThrottledRefresh {
  /** Asks for a run: at once after a quiet spell, else together with the others that ask within the interval. */
  schedule(): void;
  cancel(): void;
}

export function createThrottledRefresh({
  run,
  intervalMs,
  now = Date.now,
  setTimer = setTimeout,
  clearTimer = clearTimeout,
}: ThrottledRefreshOptions): ThrottledRefresh {
  let timer: Timer | null = null;
  let lastRunAt = Number.NEGATIVE_INFINITY;

  return {
    schedule() {
      if (timer !== null) return;
      // A clock that was set back must not hold up the next run.
      const sinceLastRun = Math.max(0, now() - lastRunAt);
      timer = setTimer(
        () => {
          timer = null;
          lastRunAt = now();
          run();
        },
        Math.max(0, intervalMs - sinceLastRun),
      );
    },
    cancel() {
      if (timer !== null) clearTimer(timer);
      timer = null;
    },
  };
}
