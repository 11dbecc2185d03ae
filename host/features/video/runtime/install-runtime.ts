/*
 * Produces a verified runtime folder and the paths of the programs in it. `ensureInstalled` picks
 * the core and browser records for the platform, derives the target folder and runs `#ensure`
 * under a key shared by all managers. A folder that passes verification is used as it stands.
 * Otherwise both archives are downloaded, checked and unpacked into a staging folder beside the
 * target, which is verified, renamed into place and verified again. The identity file ties a
 * folder to one exact pair of records, so a changed manifest leads to a new installation even
 * under the same version.
 */
import { randomBytes } from "node:crypto";
import { chmod, lstat, mkdir, mkdtemp, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { SingleFlight } from "../../../core/single-flight.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { assertExistingFoldersAreReal, lstatIfPresent } from "../files/link-free-path.ts";
import type { Extraction } from "./archives/archive-paths.ts";
import type { VerifyEntrypoint } from "./executable-headers.ts";
import { type RuntimeArtifact, type RuntimePair, resolveVideoCorvantaRuntimePair } from "./manifest.ts";
import { IDENTITY_FILE, identityOf, intactEntrypoint, isValid } from "./verify-installation.ts";

export interface RuntimeManagerDependencies {
  manifest: unknown;
  platform: string;
  architecture: string;
  /** Wins over `dataRoot`. */
  systemRuntimeRoot?: string | undefined;
  dataRoot?: string | undefined;
  /**
   * Host ceilings for what a manifest may declare. They are compared with the declared sizes
   * before the download; `download` and `extract` then receive the declared sizes as their limits,
   * not these.
   */
  hardArchiveBytes: number;
  hardUnpackedBytes: number;
  download(url: string, maxBytes: number): Promise<Uint8Array>;
  sha256(bytes: Uint8Array): Promise<string>;
  extract(archive: Uint8Array, root: string, record: RuntimeArtifact, maxBytes: number): Promise<Extraction>;
  verifyEntrypoint: VerifyEntrypoint;
  /**
   * Called with the new path once the folder has been moved, before `#quarantine` returns.
   */
  onQuarantine?(path: string): void;
}

export interface InstalledArtifact {
  root: string;
  /** In the manifest's order. */
  entrypoints: { path: string; executable: boolean }[];
}

export interface InstalledRuntime {
  runtimeRoot: string;
  core: InstalledArtifact;
  browser: InstalledArtifact;
}

const UNSAFE_CACHE = "Video Corvanta runtime cache path is unsafe";

/** Shared by all managers, since each render builds its own. */
const installations = new SingleFlight<InstalledRuntime, string>();

/** Verifies the installed runtime before every use, and installs it anew where it is missing or damaged. */
export class VideoCorvantaRuntimeManager {
  readonly #dependencies: RuntimeManagerDependencies;

  constructor(dependencies: RuntimeManagerDependencies) {
    this.#dependencies = dependencies;
  }

  async ensureInstalled(): Promise<InstalledRuntime> {
    const { manifest, platform, architecture } = this.#dependencies;
    const pair = resolveVideoCorvantaRuntimePair(manifest, platform, architecture);
    const root = this.#runtimeRoot(pair.core);
    // The key joins the folder with a digest of both records: two manifests with the same version
    // but different archive digests share a folder, yet must not share a result.
    return installations.run(`${root}:${identityOf(pair)}`, () => this.#ensure(root, pair));
  }

  #runtimeBase(): string {
    // `||` makes an empty string count as unset, so an empty `systemRuntimeRoot` falls through to
    // `dataRoot`.
    const base = this.#dependencies.systemRuntimeRoot || this.#dependencies.dataRoot;
    if (!base) throw new Error("Video Corvanta runtime root is required");
    return resolve(base);
  }

  #runtimeRoot({ runtimeVersion, platform, architecture }: RuntimeArtifact): string {
    // With `dataRoot` "/data", version "1.0" and darwin-arm64 the folder is
    // /data/runtimes/video-corvanta/1.0/darwin-arm64; a system root "/opt/rt" gives
    // /opt/rt/1.0/darwin-arm64.
    const rooms = this.#dependencies.systemRuntimeRoot ? [] : ["runtimes", "video-corvanta"];
    return join(this.#runtimeBase(), ...rooms, runtimeVersion, `${platform}-${architecture}`);
  }

  async #ensure(root: string, pair: RuntimePair): Promise<InstalledRuntime> {
    const parent = dirname(root);
    await assertExistingFoldersAreReal(this.#runtimeBase(), parent, UNSAFE_CACHE);
    if (await this.#isValid(root, pair)) return runtime(root, pair);

    await mkdir(parent, { recursive: true, mode: 0o700 });
    // Repeated because `mkdir` accepts folders that exist already, and some may have appeared
    // since the first check.
    await assertExistingFoldersAreReal(this.#runtimeBase(), parent, UNSAFE_CACHE);
    // Staging shares the target's parent so that the later rename stays within one file system,
    // where it moves the whole folder in a single step.
    const staging = await mkdtemp(join(parent, ".video-corvanta-staging-"));
    try {
      await this.#installArtifact(pair.core, staging);
      await this.#installArtifact(pair.browser, staging);
      // Written after both artifacts, since `isValid` refuses a folder without it. The flag `wx`
      // fails instead of overwriting a file that is already there.
      await writeFile(join(staging, IDENTITY_FILE), identityOf(pair), { flag: "wx", mode: 0o600 });
      if (!(await this.#isValid(staging, pair))) throw new Error("Video Corvanta runtime staging verification failed");
      await this.#promote(staging, root, pair);
    } finally {
      // After a successful promotion the staging path no longer exists, which `force` tolerates;
      // after a failure this removes the partial files.
      await rm(staging, { recursive: true, force: true });
    }
    return runtime(root, pair);
  }

  async #installArtifact(record: RuntimeArtifact, staging: string): Promise<void> {
    const { hardArchiveBytes, hardUnpackedBytes, download, sha256, extract, verifyEntrypoint } = this.#dependencies;
    if (record.archiveBytes > hardArchiveBytes) throw new Error("Video Corvanta runtime archive size limit exceeded");
    if (record.unpackedBytes > hardUnpackedBytes)
      throw new Error("Video Corvanta runtime unpacked size limit exceeded");

    const archive = await download(record.archiveUrl, record.archiveBytes);
    if (archive.length !== record.archiveBytes)
      throw new Error("Video Corvanta runtime archive declared size mismatch");
    if ((await sha256(archive)).toLowerCase() !== record.archiveSha256.toLowerCase()) {
      throw new Error("Video Corvanta runtime archive integrity failed");
    }

    const folder = join(staging, record.kind);
    await mkdir(folder, { mode: 0o700 });
    const { entries } = await extract(archive, folder, record, record.unpackedBytes);
    // The sum must match exactly: with 500 declared, entries of 300 and 200 bytes pass, while 300
    // and 199 fail.
    if (entries.reduce((sum, { bytes }) => sum + bytes, 0) !== record.unpackedBytes) {
      throw new Error("Video Corvanta runtime unpacked declared size mismatch");
    }
    // `lstat` doesn't follow links, so a link in the folder's place is refused too.
    if (!(await lstat(folder)).isDirectory()) throw new Error("Video Corvanta runtime artifact root is unsafe");
    for (const entrypoint of record.entrypoints) {
      // The digest is confirmed before the file becomes executable or reaches `verifyEntrypoint`.
      const path = await intactEntrypoint(staging, record, entrypoint);
      if (entrypoint.executable) await chmod(path, 0o700);
      await verifyEntrypoint(path, record, entrypoint.executable);
    }
  }

  /** The former installation is set aside, and comes back if the new one fails. */
  async #promote(staging: string, root: string, pair: RuntimePair): Promise<void> {
    // The name must be free first, because a rename onto a folder with content fails. On a first
    // installation `backup` is null.
    const backup = await this.#quarantine(root);
    try {
      await untilFree(() => rename(staging, root));
      if (!(await this.#isValid(root, pair))) throw new Error("Video Corvanta runtime promotion verification failed");
    } catch (error) {
      // Moves a promoted folder that failed verification out of the way, so that the backup can
      // take its name again. If the rename itself failed and nothing is at `root`, this does
      // nothing.
      await this.#quarantine(root);
      if (backup) await untilFree(() => rename(backup, root));
      throw error;
    }
  }

  /** Returns where the folder went, or null if there was none. */
  async #quarantine(root: string): Promise<string | null> {
    if (!(await lstatIfPresent(root))) return null;
    // The new name is a sibling, and the time with 12 random hex digits keeps repeated quarantines
    // apart.
    const path = `${root}.quarantine-${Date.now()}-${randomBytes(6).toString("hex")}`;
    await untilFree(() => rename(root, path));
    this.#dependencies.onQuarantine?.(path);
    return path;
  }

  #isValid(root: string, pair: RuntimePair): Promise<boolean> {
    return isValid(root, pair, this.#dependencies.verifyEntrypoint);
  }
}

function runtime(runtimeRoot: string, { core, browser }: RuntimePair): InstalledRuntime {
  // `map` keeps the manifest's order, on which lookups by position rely.
  const installed = ({ kind, entrypoints }: RuntimeArtifact): InstalledArtifact => ({
    root: join(runtimeRoot, kind),
    entrypoints: entrypoints.map(({ relativePath, executable }) => ({
      path: join(runtimeRoot, kind, relativePath),
      executable,
    })),
  });
  return { runtimeRoot, core: installed(core), browser: installed(browser) };
}
