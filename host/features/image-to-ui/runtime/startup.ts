const START_AFTER_MS = 10_000;

export interface ImageToUiStartupPreloadOptions {
  /** Fires when the application quits. */
  signal: AbortSignal;
  enabled(): boolean;
  run(): Promise<unknown>;
  diagnostic?(text: string): void;
}

/** Prepares the generator once, a while after the page is ready, so that it doesn't slow the start down. */
export function createImageToUiStartupPreload({ signal, enabled, run, diagnostic }: ImageToUiStartupPreloadOptions) {
  let timer: NodeJS.Timeout | undefined;
  let isStarted = false;

  async function prepare(): Promise<void> {
    if (signal.aborted || !enabled()) return;
    diagnostic?.("Tessarin startup preparation started after renderer readiness.");
    try {
      await run();
    } catch {
      diagnostic?.("Tessarin startup preparation failed; foreground recovery remains available.");
    }
  }
  const dispose = () => clearTimeout(timer);
  return {
    start(): void {
      if (isStarted || signal.aborted) return;
      isStarted = true;
      timer = setTimeout(() => void prepare(), START_AFTER_MS).unref();
      signal.addEventListener("abort", dispose, { once: true });
    },
    dispose,
  };
}
