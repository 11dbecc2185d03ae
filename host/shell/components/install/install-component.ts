/*
 * Installs one component: downloads its archive, unpacks and checks it in a work folder of its
 * own, and moves the result to the version's folder. The intranet source is tried first if there
 * is one and its circuit allows it, and the base URL serves otherwise. Progress and diagnostics go
 * out through the job, and the signal is handed to the download. After the move, older versions
 * are pruned and the installation is read back from disk.
 */
import { mkdir, mkdtemp, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { nowIso } from "../../../core/clock.ts";
import { type Download, downloadVerified } from "../../../core/http/download.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import type { IntranetCircuit } from "../../updates/source/intranet-circuit.ts";
import { resolveComponentResourceUrl } from "../catalog/component-url.ts";
import { extractComponentTarGzArchive } from "./extract-archive.ts";
import type { InstallJob } from "./install-job.ts";
import {
  type ComponentInstallation,
  pruneComponentVersions,
  readComponentInstallation,
  requireCompletePayload,
  versionFolder,
  writeComponentInstallationReceipt,
} from "./installation-store.ts";

/**
 * Applies to the intranet source alone; the base URL is asked without such a limit.
 */
const INTRANET_RESPONSE_TIMEOUT_MS = 5_000;

export interface InstallOptions {
  rootDir: string;
  baseUrl: string;
  intranetBaseUrl?: string;
  intranetCircuit?: IntranetCircuit;
  extractArchive?: typeof extractComponentTarGzArchive;
  fetchImpl?: typeof fetch;
  now?(): string;
  /** How long a download may go without progress. */
  downloadTimeoutMs?: number;
  intranetResponseTimeoutMs?: number;
  /**
   * Measures durations only, so a change of the system clock does not distort them; the receipt
   * takes its time from now().
   */
  monotonicMs?(): number;
}

/**
 * Lies below the component root, so that the final rename normally stays on one volume.
 */
export const stagingRoot = (rootDir: string): string => join(rootDir, ".staging");

/**
 * A folder that does not exist is no error.
 */
export const removeFolder = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 3 });

/** Everything is checked in a staging folder, which one rename then makes the version's folder. */
export async function installComponent(
  job: InstallJob,
  options: InstallOptions,
  signal: AbortSignal,
): Promise<ComponentInstallation> {
  const { rootDir, extractArchive = extractComponentTarGzArchive, now = nowIso } = options;
  const { monotonicMs = () => performance.now() } = options;
  const { definition } = job;
  const startedAt = monotonicMs();
  // The time counts from the start of the job, not from the stage before.
  const done = (event: string, stage: string) =>
    job.emitDiagnostic(event, stage, { elapsedMs: Math.round(monotonicMs() - startedAt) });
  const logCleanupFailure = (error: unknown) => job.emitDiagnostic("cleanup_failed", "cleanup", {}, error);

  await mkdir(stagingRoot(rootDir), { recursive: true });
  // The random ending keeps two attempts at one component apart.
  const workFolder = await mkdtemp(join(stagingRoot(rootDir), `${definition.id}-`));
  try {
    const archive = join(workFolder, "archive.tar.gz");
    await downloadArchive(job, options, { destination: archive, signal });
    done("downloaded", "download");

    job.emitProgress("extracting");
    const staging = join(workFolder, "extracted");
    await extractArchive(archive, staging, definition.id);
    // Must come before the receipt, which marks the folder as a finished installation.
    requireCompletePayload(staging, definition);
    done("extracted", "extract");

    // Written into staging, so that receipt and payload arrive together in one rename.
    await writeComponentInstallationReceipt(staging, definition, now());
    const destination = versionFolder(rootDir, definition);
    // What lies there is damaged, or this job would not run, and it would make the rename fail.
    await removeFolder(destination);
    await mkdir(dirname(destination), { recursive: true });
    await untilFree(() => rename(staging, destination));
    done("installed", "promote");
  } finally {
    // A failure here is only reported; thrown, it would hide the real error or spoil an install
    // that succeeded.
    await removeFolder(workFolder).catch(logCleanupFailure);
  }
  // An old version that is still in use can't be deleted on Windows, which is no fault of the new one.
  await pruneComponentVersions(rootDir, definition).catch(logCleanupFailure);
  // Reads the result back from disk instead of trusting the steps above.
  const installation = readComponentInstallation(rootDir, definition);
  if (!installation) throw new Error(`Component resource ${definition.id} is incomplete after its installation.`);
  return installation;
}

/**
 * Both sources are held to the same size and digest, so it makes no difference to the result which
 * one answered.
 */
async function downloadArchive(
  job: InstallJob,
  options: InstallOptions,
  target: Pick<Download, "destination"> & { signal: AbortSignal },
): Promise<void> {
  const { intranetBaseUrl, intranetCircuit, intranetResponseTimeoutMs = INTRANET_RESPONSE_TIMEOUT_MS } = options;
  const { archive } = job.definition;
  const download = {
    ...target,
    expected: archive,
    onProgress: job.emitDownloadProgress,
    stallTimeoutMs: options.downloadTimeoutMs,
    fetchImpl: options.fetchImpl,
  };
  // Without a circuit the intranet is tried each time.
  if (intranetBaseUrl && (intranetCircuit?.shouldAttempt() ?? true)) {
    try {
      // Inside the try, so that a refused address also falls back to the base URL.
      const url = resolveComponentResourceUrl(intranetBaseUrl, archive.relativeUrl, { allowTrustedIntranetHttp: true });
      await downloadVerified({ ...download, url, responseTimeoutMs: intranetResponseTimeoutMs });
      intranetCircuit?.recordSuccess();
      return;
    } catch (error) {
      // A cancelled job must neither count against the intranet source nor begin a second
      // download.
      target.signal.throwIfAborted();
      intranetCircuit?.recordFailure();
      job.emitDiagnostic("intranet_fallback", "download", {}, error);
    }
  }
  await downloadVerified({ ...download, url: resolveComponentResourceUrl(options.baseUrl, archive.relativeUrl) });
}
