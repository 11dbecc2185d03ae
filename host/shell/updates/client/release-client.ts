/*
 * Implements the updater port on top of a feed file and the desktop's installer. A check stores
 * the release that the feed offers, a download puts it into the `pending` folder and remembers its
 * path and digest, and the installation uses exactly those. The calls therefore have to come in
 * that order, and the feed's address has to be set before the first. Failures of the installer and
 * of automatic downloads come out as `error` events.
 */
import { randomInt } from "node:crypto";
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { Installer } from "../../../../desktop/desktop-runtime.ts";
import { digestMismatch, downloadVerified } from "../../../core/http/download.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { type FileDigest, hashFile, hashFileSync, isSha256, sameDigest } from "../../../core/storage/file-digest.ts";
import { fetchFeed } from "../source/remote-metadata.ts";
import type { UpdaterEvents, UpdaterPort } from "./updater-port.ts";

const PROGRESS_INTERVAL_MS = 500;
const STALL_TIMEOUT_MS = 2 * 60_000;

/**
 * The pattern keeps the file's name to one path segment: `App-1.2.zip` passes, `../x` and `a/b`
 * don't. The digest is put in lower case before it is checked.
 */
const ReleaseFeed = z.object({
  version: z.string(),
  internalVersion: z.coerce.number(),
  stagingPercentage: z.coerce.number(),
  releaseNotes: z.unknown().optional(),
  /** Lies beside the feed. */
  file: z.object({
    name: z.string().regex(/^\w[\w .+-]*$/),
    sha256: z.string().toLowerCase().refine(isSha256),
    size: z.int().positive(),
  }),
});
type ReleaseFeed = z.infer<typeof ReleaseFeed>;

export interface ReleaseClientOptions {
  feedFile: string;
  /** Holds the one downloaded release. */
  folder: string;
  installer: Installer;
}

/** Reads the feed, downloads its release with the digest checked, and hands it to the desktop's installer. */
export class ReleaseClient extends EventEmitter<UpdaterEvents> implements UpdaterPort {
  autoDownload = false;
  autoInstallOnAppQuit = false;
  readonly #options: ReleaseClientOptions;
  #directoryUrl = "";
  #release: ReleaseFeed | null = null;
  /**
   * Set only once the file matches its digest, and emptied when another download begins, so a
   * failed download leaves nothing to install.
   */
  #downloaded: { path: string; digest: FileDigest } | null = null;

  constructor(options: ReleaseClientOptions) {
    super();
    this.#options = options;
    options.installer.failed.on((error) => this.emit("error", error));
  }

  setFeedURL({ url }: { url: string }): void {
    this.#directoryUrl = url;
  }

  async checkForUpdates(): Promise<{ updateInfo: ReleaseFeed } | null> {
    // Cleared first, so after a failed check or one outside the rollout there is nothing to
    // download.
    this.#release = null;
    const release = ReleaseFeed.parse(await fetchFeed(`${this.#directoryUrl}/${this.#options.feedFile}`));
    // With a share of 25, place 24 gets the release and place 25 doesn't; 0 reaches nobody and 100
    // everybody.
    if ((await this.#rolloutPlace()) >= release.stagingPercentage) return null;
    this.#release = release;
    if (this.autoDownload) this.downloadUpdate().catch((error) => this.emit("error", error));
    return { updateInfo: release };
  }

  async downloadUpdate(): Promise<string> {
    // Held locally, because another check may replace the field while the download runs.
    const release = this.#release;
    if (!release) throw new Error("No release has been confirmed.");
    this.#downloaded = null;
    const folder = join(this.#options.folder, "pending");
    const destination = join(folder, release.file.name);
    // Someone who puts the restart off for days downloads the release only once.
    if (!existsSync(destination) || !sameDigest(await hashFile(destination), release.file)) {
      // Removes earlier releases and half-finished files along with the folder.
      await rm(folder, { recursive: true, force: true });
      await mkdir(folder, { recursive: true });
      await downloadVerified({
        url: `${this.#directoryUrl}/${encodeURIComponent(release.file.name)}`,
        destination,
        expected: release.file,
        stallTimeoutMs: STALL_TIMEOUT_MS,
        onProgress: this.#progressReporter(release.file.size),
      });
    }
    this.#downloaded = { path: destination, digest: release.file };
    this.emit("update-downloaded", release);
    // Comes after the event, so a listener knows the release before the installer can answer.
    if (this.autoInstallOnAppQuit) this.#options.installer.prepare(destination);
    return destination;
  }

  quitAndInstall(silent: boolean, restart: boolean): void {
    if (!this.#downloaded) throw new Error("No release has been downloaded.");
    const { path, digest } = this.#downloaded;
    // It may have lain there for days. All work is at rest, and an await would leave time to exchange it.
    if (!sameDigest(hashFileSync(path), digest)) throw digestMismatch();
    this.#options.installer.quitAndInstall(path, { silent, restart });
  }

  #progressReporter(total: number): (transferred: number) => void {
    const startedAt = performance.now();
    let reportedAt = Number.NEGATIVE_INFINITY;
    return (transferred) => {
      const now = performance.now();
      // The first report passes because the last one lies infinitely far back, and the final one
      // passes at any time. Chunks at 0, 200 and 600 ms are reported at 0 and 600.
      if (transferred < total && now - reportedAt < PROGRESS_INTERVAL_MS) return;
      reportedAt = now;
      // An average since the start: 3,000,000 bytes after 1,500 ms give 2,000,000 per second.
      const bytesPerSecond = Math.round((transferred * 1000) / (now - startedAt));
      this.emit("download-progress", { percent: (transferred * 100) / total, transferred, total, bytesPerSecond });
    };
  }

  /** A number from 0 to 99, drawn once: a staged release reaches this installation when its share passes it. */
  async #rolloutPlace(): Promise<number> {
    const file = join(this.#options.folder, "rollout-place");
    const stored = await readFile(file, "utf8").catch(() => "");
    // A missing or malformed file leads to a new draw.
    if (/^\d\d?$/.test(stored)) return Number(stored);
    const place = randomInt(100);
    await writeFileAtomic(file, String(place));
    return place;
  }
}
