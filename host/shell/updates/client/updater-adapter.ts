/*
 * Wraps an updater port and passes its settings, calls and events through, except for the end of a
 * download. On macOS the `update-downloaded` event is held back until the native updater has
 * reported the release as prepared, or the download fails with its error or a timeout. On other
 * platforms the event goes straight on.
 */
import { EventEmitter } from "node:events";
import type { Installer } from "../../../../desktop/desktop-runtime.ts";
import { settlesWithin } from "../../../core/settles-within.ts";
import { inSpan, type SpanTiming } from "../logs/spans.ts";
import type { UpdateInfo, UpdaterEvents, UpdaterPort } from "./updater-port.ts";

const NATIVE_PREPARE_TIMEOUT_MS = 10 * 60_000;
const prepareSpan = "update_squirrel_prepare";

export interface UpdaterAdapterOptions {
  platform: string;
  updater: UpdaterPort;
  nativeUpdater: Pick<Installer, "prepared" | "failed">;
  timing?: SpanTiming;
  /**
   * Replaces the default limit of `NATIVE_PREPARE_TIMEOUT_MS`.
   */
  squirrelReadyTimeoutMs?: number;
}

/** Makes "downloaded" mean "ready to install" everywhere: macOS first has to prepare the release. */
export class DesktopUpdaterAdapter extends EventEmitter<UpdaterEvents> implements UpdaterPort {
  readonly #options: UpdaterAdapterOptions;
  readonly #client: UpdaterPort;
  /**
   * Keeps what the client said about its download until the native updater is ready too.
   */
  #pendingDownloadedInfo: UpdateInfo = {};

  constructor(options: UpdaterAdapterOptions) {
    super();
    this.#options = options;
    this.#client = options.updater;
    this.#client.on("download-progress", (progress) => this.emit("download-progress", progress));
    // An error that nobody listens to any more would be thrown.
    this.#client.on("error", (error) => this.listenerCount("error") > 0 && this.emit("error", error));
    this.#client.on("update-downloaded", (info) => {
      if (options.platform === "darwin") this.#pendingDownloadedInfo = info;
      else this.emit("update-downloaded", info);
    });
  }

  get autoDownload(): boolean {
    return this.#client.autoDownload;
  }

  set autoDownload(value: boolean) {
    this.#client.autoDownload = value;
  }

  get autoInstallOnAppQuit(): boolean {
    return this.#client.autoInstallOnAppQuit;
  }

  set autoInstallOnAppQuit(value: boolean) {
    this.#client.autoInstallOnAppQuit = value;
  }

  readonly setFeedURL: UpdaterPort["setFeedURL"] = (options) => this.#client.setFeedURL(options);

  readonly checkForUpdates: UpdaterPort["checkForUpdates"] = () => this.#client.checkForUpdates();

  readonly quitAndInstall: UpdaterPort["quitAndInstall"] = (...options) => this.#client.quitAndInstall(...options);

  downloadUpdate(): Promise<unknown> {
    return this.#options.platform === "darwin" ? this.#downloadAndPrepare() : this.#downloadArchive();
  }

  #downloadArchive(): Promise<unknown> {
    return inSpan(this.#options.timing, { name: "update_archive_download", work: () => this.#client.downloadUpdate() });
  }

  async #downloadAndPrepare(): Promise<unknown> {
    const { nativeUpdater } = this.#options;
    // Both listeners are in place before the download starts, since the client calls the native
    // updater from within it and an early answer would otherwise be missed.
    const prepared = Promise.withResolvers<void>();
    const removers = [nativeUpdater.prepared.on(prepared.resolve), nativeUpdater.failed.on(prepared.reject)];
    // The setter writes through to the client, so the former value is kept here and put back in
    // `finally`, after a failure as well.
    const installedOnQuit = this.autoInstallOnAppQuit;
    // Only with this setting does the client pass the release on to the native updater.
    this.autoInstallOnAppQuit = true;
    // Keeps the details of an earlier download out of this one's event.
    this.#pendingDownloadedInfo = {};
    try {
      const download = this.#downloadArchive();
      // The native updater may answer first: its failure ends the wait, its readiness doesn't.
      const result = await Promise.race([download, prepared.promise.then(() => download)]);
      // Returns at once if the native updater was ready before the download's promise resolved.
      await this.#awaitPreparation(prepared.promise);
      // Sent before the promise resolves, so listeners hear of the release before the caller goes
      // on.
      this.emit("update-downloaded", this.#pendingDownloadedInfo);
      return result;
    } finally {
      // Without this, each download would leave two more listeners on the native updater.
      for (const remove of removers) remove();
      this.autoInstallOnAppQuit = installedOnQuit;
    }
  }

  /** The limit counts from the end of the download, which may take much longer on a slow line. */
  async #awaitPreparation(prepared: Promise<void>): Promise<void> {
    const { timing, squirrelReadyTimeoutMs = NATIVE_PREPARE_TIMEOUT_MS } = this.#options;
    timing?.begin(prepareSpan);
    // Three ends are possible: true in time, false at the limit, and a rejection if the
    // preparation failed. The span is closed in each of them, and the last two make the download
    // fail.
    const inTime = await settlesWithin(prepared, squirrelReadyTimeoutMs).catch((error) => {
      timing?.end(prepareSpan, { outcome: "error" });
      throw error;
    });
    timing?.end(prepareSpan, inTime ? {} : { outcome: "timeout" });
    if (!inTime) throw new Error("Squirrel preparation timed out before the update became restart-ready.");
  }
}
