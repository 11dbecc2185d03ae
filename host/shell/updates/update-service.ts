import type { DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import type { UpdaterPort } from "./client/updater-port.ts";
import type { DesktopUpdateTimingTrace } from "./logs/timing-trace.ts";
import type { DesktopUpdateLogger } from "./logs/update-log.ts";
import { type CheckSource, ReleaseFetcher, type ReleaseFetcherOptions } from "./release-fetcher.ts";
import { createUpdateRestart, type RestartHooks, type UpdateRestart } from "./restart/restart-request.ts";
import type { DesktopUpdateEndpoint } from "./source/endpoints.ts";
import { createDesktopUpdateSnapshot, UpdateState } from "./update-state.ts";

const FIRST_CHECK_MS = 15_000;
const CHECK_INTERVAL_MS = 4 * 60 * 60_000;
const CONNECTIVITY_DEBOUNCE_MS = 5_000;

export interface UpdateServiceOptions extends Omit<ReleaseFetcherOptions, "endpoint" | "updater">, RestartHooks {
  endpoint: DesktopUpdateEndpoint | null;
  updater: UpdaterPort | null;
  logger: DesktopUpdateLogger;
  timing?: DesktopUpdateTimingTrace;
}

interface Workings {
  endpoint: DesktopUpdateEndpoint;
  updater: UpdaterPort;
  fetcher: ReleaseFetcher;
  restart: UpdateRestart;
}

/** The application's self-update. Without an endpoint or an updater it stays "disabled" whatever is asked of it. */
export class DesktopUpdateService {
  readonly #state: UpdateState;
  readonly #cleanups: (() => void)[] = [];
  /** Absent while disabled and after disposal. */
  #workings: Workings | undefined;
  #started = false;
  #connectivityTimer: NodeJS.Timeout | undefined;

  constructor(options: UpdateServiceOptions) {
    const { endpoint, updater } = options;
    const snapshot = createDesktopUpdateSnapshot(options.identity, endpoint !== null && updater !== null);
    this.#state = new UpdateState(snapshot, options.logger);
    if (!endpoint || !updater) return;
    const fetcher = new ReleaseFetcher(this.#state, { ...options, endpoint, updater });
    const restart = createUpdateRestart(this.#state, { ...options, platform: endpoint.platform, updater });
    this.#workings = { endpoint, updater, fetcher, restart };
  }

  getState(): DesktopUpdateSnapshot {
    return structuredClone(this.#state.snapshot);
  }

  subscribe(listener: (snapshot: DesktopUpdateSnapshot) => void): () => void {
    const unsubscribe = this.#state.changed.on((snapshot) => listener(structuredClone(snapshot)));
    this.#cleanups.push(unsubscribe);
    return unsubscribe;
  }

  start(): void {
    if (this.#started || !this.#workings) return;
    this.#started = true;
    const { endpoint, updater, fetcher, restart } = this.#workings;
    updater.autoDownload = false;
    updater.autoInstallOnAppQuit = false;
    fetcher.pointAt(endpoint);

    const onUpdaterError = (error: Error) => {
      if (fetcher.failRunningOperation(error)) return;
      if (this.#state.isIn("installing")) restart.fail(error);
      else this.#state.log("update_error", { error, context: "updater-event" });
    };
    updater.on("download-progress", fetcher.onDownloadProgress);
    updater.on("update-downloaded", fetcher.onUpdateDownloaded);
    updater.on("error", onUpdaterError);
    const startupTimer = setTimeout(this.#checkAutomatically, FIRST_CHECK_MS).unref();
    const intervalTimer = setInterval(this.#checkAutomatically, CHECK_INTERVAL_MS).unref();
    this.#cleanups.push(() => {
      clearTimeout(startupTimer);
      clearInterval(intervalTimer);
      updater.removeListener("download-progress", fetcher.onDownloadProgress);
      updater.removeListener("update-downloaded", fetcher.onUpdateDownloaded);
      updater.removeListener("error", onUpdaterError);
    });
  }

  async checkForUpdates(source: CheckSource = "manual"): Promise<DesktopUpdateSnapshot> {
    await this.#workings?.fetcher.check(source);
    return this.getState();
  }

  async retryUpdateDownload(): Promise<DesktopUpdateSnapshot> {
    await this.#workings?.fetcher.retryDownload();
    return this.getState();
  }

  async requestRestartToUpdate(force: boolean): Promise<DesktopUpdateSnapshot> {
    await this.#workings?.restart.request(force);
    return this.getState();
  }

  /** A burst of notifications leads to one check. */
  notifyConnectivityRestored(): void {
    if (!this.#workings) return;
    clearTimeout(this.#connectivityTimer);
    this.#connectivityTimer = setTimeout(this.#checkAutomatically, CONNECTIVITY_DEBOUNCE_MS).unref();
  }

  dispose(): void {
    this.#workings?.fetcher.stop();
    this.#workings = undefined;
    clearTimeout(this.#connectivityTimer);
    for (const cleanUp of this.#cleanups.splice(0)) cleanUp();
  }

  readonly #checkAutomatically = (): void => void this.checkForUpdates("automatic");
}
