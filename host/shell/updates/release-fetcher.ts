/*
 * Drives an update from the feed to a finished download and reports each step through the shared
 * `UpdateState`. A check reads the feed, judges whether the release suits this installation, has
 * the updater confirm the same release and then downloads it. A failure at the intranet source
 * leads to the public one, and a failure there to a delayed retry if the error allows it. The
 * updater's events reach the state through the `on...` handlers, which ignore those that no longer
 * fit the phase.
 */
import { setTimeout as wait } from "node:timers/promises";
import { isCount, isText } from "../../../shared/rules.ts";
import { nowIso } from "../../core/clock.ts";
import { SingleFlight } from "../../core/single-flight.ts";
import type { DownloadProgress, UpdateInfo, UpdaterPort } from "./client/updater-port.ts";
import { inSpan, type SpanTiming } from "./logs/spans.ts";
import type { DesktopUpdateEndpoint } from "./source/endpoints.ts";
import type { IntranetCircuit } from "./source/intranet-circuit.ts";
import {
  evaluateDesktopUpdateEligibility,
  type InstallationIdentity,
  loadDesktopRemoteUpdateMetadata,
  type RemoteUpdateMetadata,
} from "./source/remote-metadata.ts";
import { errorCode, isRetryableUpdateError } from "./update-errors.ts";
import { noRelease, noTrouble, type UpdateState } from "./update-state.ts";

/**
 * Three waits allow four attempts: after the fourth, the index 3 finds no delay and the failure is
 * final.
 */
const RETRY_DELAYS_MS = [2_000, 10_000, 30_000];

/** Nobody waits for an automatic check, so its failure is only logged. */
export type CheckSource = "automatic" | "manual";
type Stage = "check" | "download";

export interface ReleaseFetcherOptions {
  endpoint: DesktopUpdateEndpoint;
  updater: UpdaterPort;
  identity: InstallationIdentity;
  /**
   * Has to stay the same object, since endpoints are told apart by identity.
   */
  intranetEndpoint?: DesktopUpdateEndpoint | null;
  intranetCircuit?: IntranetCircuit;
  timing?: SpanTiming;
  metadataLoader?(feedUrl: string): Promise<RemoteUpdateMetadata>;
  now?(): string;
  retryDelay?(delayMs: number): Promise<unknown>;
}

/** Finds a newer release and downloads it, from the intranet where there is one and else from the public source. */
export class ReleaseFetcher {
  readonly #state: UpdateState;
  readonly #options: ReleaseFetcherOptions;
  /**
   * The release that the updater has confirmed. `retryDownload` needs it, so it outlives a manual
   * download that failed, but not an automatic one.
   */
  #pendingMetadata: RemoteUpdateMetadata | null = null;
  readonly #check = new SingleFlight<void>();
  #checkSource: CheckSource = "manual";
  /**
   * Stands for the updater's call in progress and collects an error that is reported from outside
   * it.
   */
  #updaterOperation: { error?: Error } | null = null;
  #stopped = false;

  constructor(state: UpdateState, options: ReleaseFetcherOptions) {
    this.#state = state;
    this.#options = options;
  }

  /** Resolves after the check and the download that it may start. A request during a check joins it. */
  async check(source: CheckSource): Promise<void> {
    const runningCheck = this.#check.running();
    if (runningCheck) {
      // Someone is waiting now, so a failure has to be shown. An automatic request never turns a
      // manual check back.
      if (source === "manual") this.#checkSource = source;
      return runningCheck;
    }
    // In these phases a release is already on its way or in hand, and a check would reset the
    // state to `checking`.
    if (this.#stopped || this.#state.isIn("downloading", "downloaded", "install-blocked", "installing")) return;
    this.#checkSource = source;
    return this.#check.run(undefined, () => this.#performCheck());
  }

  async retryDownload(): Promise<void> {
    if (this.#stopped || !this.#pendingMetadata || !this.#state.isIn("error", "available")) return;
    await this.#downloadWithRetry("manual", this.pointAt(this.#options.endpoint));
  }

  /**
   * Doesn't break off a running call; the loops look at the flag before their next attempt.
   */
  stop(): void {
    this.#stopped = true;
  }

  /**
   * Keeps the updater on the source that the fetcher reads, and returns the endpoint so that
   * choosing and pointing go together.
   */
  pointAt(endpoint: DesktopUpdateEndpoint): DesktopUpdateEndpoint {
    this.#options.updater.setFeedURL({ provider: "generic", url: endpoint.directoryUrl });
    return endpoint;
  }

  readonly onDownloadProgress = ({ percent, transferred, total, bytesPerSecond }: DownloadProgress): void => {
    // Progress that arrives late must not pull a finished or failed download back to
    // `downloading`.
    if (!this.#state.isIn("downloading")) return;
    const known = finiteOrNull(percent);
    this.#state.moveTo("downloading", {
      downloadPercent: known === null ? null : Math.min(100, Math.max(0, known)),
      transferredBytes: finiteOrNull(transferred),
      totalBytes: finiteOrNull(total),
      bytesPerSecond: finiteOrNull(bytesPerSecond),
    });
    this.#state.log("update_download_progress");
  };

  /**
   * Comes from the updater's event and again from `#downloadWithRetry`. Whichever is second finds
   * the phase `downloaded` and changes nothing.
   */
  readonly onUpdateDownloaded = (info: UpdateInfo): void => {
    if (!this.#state.isIn("downloading", "available")) return;
    const { totalBytes, transferredBytes, releaseNotes } = this.#state.snapshot;
    // If the total was never reported, the bytes received so far stand in for it.
    const total = totalBytes ?? transferredBytes;
    this.#state.moveTo("downloaded", {
      ...noTrouble,
      downloadPercent: 100,
      transferredBytes: total,
      totalBytes: total,
      releaseNotes: isText(info.releaseNotes) ? info.releaseNotes : releaseNotes,
    });
    this.#state.log("update_downloaded");
  };

  /** Makes the running call of the updater fail with the error; returns false if none runs. */
  failRunningOperation(error: Error): boolean {
    // The call isn't interrupted: the error is thrown once it resolves. If it rejects by itself,
    // its own error wins.
    if (this.#updaterOperation) this.#updaterOperation.error = error;
    return this.#updaterOperation !== null;
  }

  async #performCheck(): Promise<void> {
    let endpoint = this.#selectEndpointForCheck();
    this.#state.moveTo("checking", noRelease);
    for (let attempt = 1; !this.#stopped; attempt++) {
      this.#pendingMetadata = null;
      this.#state.log("update_check_started", { feedUrl: endpoint.feedUrl, source: this.#checkSource, attempt });
      try {
        // The `await` is needed here, as without it a rejection would pass by the `catch` below.
        return await this.#performCheckAttempt(endpoint);
      } catch (error) {
        // The intranet gets no retry and no delay, but its attempt counts: if the public source
        // then fails at attempt 2, the wait is 10,000 ms.
        if (this.#isIntranetEndpoint(endpoint)) endpoint = this.#leaveIntranet("check", endpoint, error);
        else if (!(await this.#waitForRetry("check", attempt, error))) {
          return this.#finishOperationFailure(error, this.#checkSource, "check");
        }
      }
    }
  }

  #selectEndpointForCheck(): DesktopUpdateEndpoint {
    const { endpoint, intranetEndpoint, intranetCircuit } = this.#options;
    if (!intranetEndpoint) return endpoint;
    // Without a circuit the intranet is tried at each check.
    const isUsable = intranetCircuit?.shouldAttempt() ?? true;
    const event = isUsable ? "update_intranet_source_selected" : "update_intranet_source_circuit_open";
    this.#state.log(event, { endpoint: intranetEndpoint.directoryUrl, source: this.#checkSource });
    return this.pointAt(isUsable ? intranetEndpoint : endpoint);
  }

  async #performCheckAttempt(endpoint: DesktopUpdateEndpoint): Promise<void> {
    const { metadata, eligible, reason } = await this.#readFeed(endpoint);
    // The updater is asked only about a release that is eligible, which spares a second read of
    // the feed.
    const isConfirmed = eligible && (await this.#confirmWithUpdater(metadata));
    const { now = nowIso } = this.#options;
    const verdict = { ...noRelease, checkedAt: now(), stagingPercentage: metadata.stagingPercentage };
    this.#pendingMetadata = isConfirmed ? metadata : null;
    if (!isConfirmed) {
      this.#state.moveTo("not-available", verdict);
      // An eligible release ends up here when the updater offers none, which is how it answers
      // outside the staged rollout.
      return this.#state.log("update_not_available", { reason: eligible ? "outside-staged-rollout" : reason });
    }
    this.#state.moveTo("available", {
      ...verdict,
      availableVersion: metadata.version,
      availableInternalVersion: metadata.internalVersion,
      releaseNotes: metadata.releaseNotes,
      downloadPercent: 0,
      transferredBytes: 0,
    });
    this.#state.log("update_available");
    await this.#downloadWithRetry(this.#checkSource, endpoint);
  }

  #readFeed(endpoint: DesktopUpdateEndpoint) {
    const { timing, identity, intranetCircuit, metadataLoader = loadDesktopRemoteUpdateMetadata } = this.#options;
    const read = async () => {
      const metadata = await metadataLoader(endpoint.feedUrl);
      // Counts as soon as the feed is read, even if its release turns out not to be eligible.
      if (this.#isIntranetEndpoint(endpoint)) intranetCircuit?.recordSuccess();
      return { metadata, ...evaluateDesktopUpdateEligibility(identity, metadata) };
    };
    return inSpan(timing, { name: "update_metadata_fetch", work: read, describe: ({ eligible }) => ({ eligible }) });
  }

  /** The updater reads the feed again, and what it would download has to be the release that was judged. */
  #confirmWithUpdater(metadata: RemoteUpdateMetadata): Promise<boolean> {
    const { timing, updater } = this.#options;
    const confirm = async () => {
      const info = (await this.#runUpdaterOperation(() => updater.checkForUpdates()))?.updateInfo;
      // The updater answers null for a release that it withholds, which is no error.
      if (!info?.version) return false;
      requireSameRelease(metadata, info);
      return true;
    };
    return inSpan(timing, { name: "update_client_check", work: confirm, describe: (available) => ({ available }) });
  }

  async #downloadWithRetry(source: CheckSource, endpoint: DesktopUpdateEndpoint): Promise<void> {
    const download = async () => {
      this.#state.moveTo("downloading", noTrouble);
      await this.#runUpdaterOperation(() => this.#options.updater.downloadUpdate());
      // Completes the state even if the updater resolves without having sent its event.
      this.onUpdateDownloaded({});
    };
    for (let attempt = 1; !this.#stopped; attempt++) {
      try {
        return await inSpan(this.#options.timing, {
          name: "update_prepare_pipeline",
          details: { automatic: source === "automatic", attempt },
          work: download,
          describe: () => ({ outcome: "ready" }),
        });
      } catch (error) {
        // The public source may carry another release than the mirror, so it is checked from the start.
        if (this.#isIntranetEndpoint(endpoint)) {
          return this.#performCheckAttempt(this.#leaveIntranet("download", endpoint, error));
        }
        if (!(await this.#waitForRetry("download", attempt, error))) {
          return this.#finishOperationFailure(error, source, "download");
        }
      }
    }
  }

  async #runUpdaterOperation<Result>(run: () => Promise<Result>): Promise<Result> {
    // A new object for each call, so an error reported during an earlier one can't fail this one.
    const operation: { error?: Error } = {};
    this.#updaterOperation = operation;
    try {
      const result = await run();
      if (operation.error) throw operation.error;
      return result;
    } finally {
      this.#updaterOperation = null;
    }
  }

  #isIntranetEndpoint(endpoint: DesktopUpdateEndpoint): boolean {
    return endpoint === this.#options.intranetEndpoint;
  }

  #leaveIntranet(context: Stage, intranet: DesktopUpdateEndpoint, error: unknown): DesktopUpdateEndpoint {
    const { endpoint, intranetCircuit } = this.#options;
    intranetCircuit?.recordFailure();
    const details = { context, from: intranet.directoryUrl, to: endpoint.directoryUrl, error };
    this.#state.log("update_intranet_source_fallback", details);
    return this.pointAt(endpoint);
  }

  /** Returns false at once if there is to be no further attempt. */
  async #waitForRetry(context: Stage, attempt: number, error: unknown): Promise<boolean> {
    // Attempt 1 waits 2,000 ms, attempt 2 waits 10,000 and attempt 3 waits 30,000.
    const retryDelayMs = RETRY_DELAYS_MS[attempt - 1];
    if (retryDelayMs === undefined || !isRetryableUpdateError(error)) return false;
    this.#state.log("update_retry_scheduled", { context, attempt, retryDelayMs, error });
    await (this.#options.retryDelay ?? wait)(retryDelayMs);
    return true;
  }

  #finishOperationFailure(error: unknown, source: CheckSource, context: Stage): void {
    this.#state.log("update_error", { error, source, context });
    // A manual failure stays visible with its stage and code. After a failed download the
    // confirmed release is kept for `retryDownload`; after a failed check there is none to keep.
    if (source === "manual") {
      this.#state.moveTo("error", { ...noTrouble, errorContext: context, errorCode: errorCode(error) });
      return;
    }
    this.#pendingMetadata = null;
    this.#state.moveTo("idle", noRelease);
  }
}

/**
 * Turns a missing value, NaN and infinity into null, for instance a speed worked out before any
 * time has passed.
 */
const finiteOrNull = (value: number | undefined) => (value !== undefined && Number.isFinite(value) ? value : null);

/**
 * The feed may change between the two reads. If it was judged at internal version 41 and the
 * updater now sees 42, this throws before anything is downloaded.
 */
function requireSameRelease(feed: RemoteUpdateMetadata, { version, internalVersion }: UpdateInfo): void {
  const disagreement = (what: string) => new Error(`Release client ${what} before download.`);
  if (version !== feed.version) throw disagreement(`SemVer changed from ${feed.version} to ${version}`);
  if (!isCount(internalVersion) || internalVersion === 0) throw disagreement("internalVersion is missing or malformed");
  if (internalVersion !== feed.internalVersion) {
    throw disagreement(`internalVersion changed from ${feed.internalVersion} to ${internalVersion}`);
  }
}
