/*
 * Puts one pinned build of the client on disk and hands out the path of its executable. A call
 * first compares the record and the executable's hash with the artifact. If either differs, the
 * archive is downloaded, checked, unpacked into a staging folder, tried out there and only then
 * renamed to its version's folder. The record is written after the rename, so an install that
 * breaks off earlier isn't taken for a finished one.
 */
import { hash } from "node:crypto";
import { chmod, mkdir, mkdtemp, readFile, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { readCappedBody } from "../../../core/http/read-body.ts";
import { extractClientArchive, safeArchiveEntry } from "../../../core/programs/clients/client-archive.ts";
import type { ClientArtifact } from "../../../core/programs/clients/client-artifact.ts";
import { isClientNewEnough } from "../../../core/programs/clients/client-version.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { parseJson } from "../account-file.ts";
import { installError, integrityError, runtimeUnavailable } from "../errors.ts";

const MAX_ARCHIVE_BYTES = 64 * 1024 * 1024;
const DOWNLOAD_TIMEOUT_MS = 10 * 60_000;

export interface RuntimeManagerOptions {
  /** Holds a folder for each version, with its record beside it. */
  runtimeRoot: string;
  artifact(): Promise<ClientArtifact | null>;
  lifetime: AbortSignal;
}

/**
 * With `force`, a path that isn't there is no error, so this also works before the first install.
 */
const remove = (path: string) => rm(path, { recursive: true, force: true });

/** Keeps the pinned build of the client on disk. Its executable is hashed before every use, and replaced if it differs. */
export class VerifiedLarkRuntimeManager {
  readonly #options: RuntimeManagerOptions;
  readonly #flight = new SingleFlight<string>();

  constructor(options: RuntimeManagerOptions) {
    this.#options = options;
  }

  /** Returns the path of the executable. */
  ensureInstalled(): Promise<string> {
    // Callers share one key, since two installs at once would delete and rename the same folders.
    return this.#flight.run(undefined, async () => {
      const artifact = await this.#options.artifact().catch(() => null);
      if (!artifact) throw runtimeUnavailable("lark-runtime-unavailable");
      const entrypoint = safeArchiveEntry(artifact.entrypointRelativePath);
      if (!entrypoint) throw integrityError("lark-runtime-traversal");
      const runtimePath = join(this.#options.runtimeRoot, artifact.version);
      // Version 1.2.3 gives the folder `1.2.3` and, next to it, `1.2.3.runtime.json`. Outside the
      // folder, the record can be written once the folder is in place.
      const build = { ...artifact, entrypoint, runtimePath, recordPath: `${runtimePath}.runtime.json` };
      if (!(await isInstalled(build))) await this.#install(build);
      return join(runtimePath, entrypoint);
    });
  }

  async #install(build: Build): Promise<void> {
    const { runtimeRoot, lifetime } = this.#options;
    const { runtimePath, recordPath, entrypoint, archiveSha256 } = build;
    const uninstall = () => Promise.all([remove(runtimePath), remove(recordPath)]);
    // The old build goes first, as a rename onto a folder with content fails. A failed download
    // therefore leaves no build, and the next call starts again.
    await uninstall();
    const archive = await download(build.archiveUrl, lifetime).catch(() => null);
    if (!archive) throw installError("lark-runtime-download");
    if (hash("sha256", archive) !== archiveSha256) throw integrityError("lark-runtime-archive");

    await mkdir(runtimeRoot, { recursive: true, mode: 0o700 });
    // Lies within the runtime root because a rename can't cross file systems.
    const staging = await mkdtemp(join(runtimeRoot, ".lark-runtime-staging-"));
    try {
      const entries = await extractClientArchive(archive, build.archiveForm, staging, "Lark runtime");
      if (!entries.includes(entrypoint)) throw integrityError("lark-runtime-extraction");
      if (!(await holdsEntrypoint(staging, build))) throw integrityError("lark-runtime-entrypoint");
      const executable = join(staging, entrypoint);
      await chmod(executable, 0o700);
      // The trial run needs the execute bit set above. Its home and configuration are the staging
      // folder, not the user's.
      if (!(await isClientNewEnough("feishu", executable, { HOME: staging, LARKSUITE_CLI_CONFIG_DIR: staging })))
        throw runtimeUnavailable("lark-runtime-version");
      await untilFree(() => rename(staging, runtimePath));
    } finally {
      // After a successful rename nothing is left here to delete.
      await remove(staging);
    }
    await writeFileAtomic(recordPath, JSON.stringify({ archiveSha256, runtimePath }), { mode: 0o600 });
    // The executable is hashed once more at its final place. On a mismatch folder and record both
    // go, so the next call installs anew.
    if (await holdsEntrypoint(runtimePath, build)) return;
    await uninstall();
    throw integrityError("lark-runtime-promoted-entrypoint");
  }
}

interface Build extends ClientArtifact {
  entrypoint: string;
  runtimePath: string;
  recordPath: string;
}

/**
 * A missing record counts as not installed, and so does one that names another folder, as after a
 * move of the runtime root.
 */
async function isInstalled(build: Build): Promise<boolean> {
  const record = await readFile(build.recordPath, "utf8").then(parseJson, () => null);
  const isRecorded =
    isRecord(record) && record.runtimePath === build.runtimePath && record.archiveSha256 === build.archiveSha256;
  return isRecorded && holdsEntrypoint(build.runtimePath, build);
}

async function holdsEntrypoint(folder: string, { entrypoint, entrypointSha256 }: Build): Promise<boolean> {
  // A file that can't be hashed gives undefined here, which equals no expected hash.
  return (await hashFile(join(folder, entrypoint)).catch(() => null))?.sha256 === entrypointSha256;
}

async function download(url: string, lifetime: AbortSignal): Promise<Buffer | null> {
  const signal = AbortSignal.any([lifetime, AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS)]);
  const response = await fetch(url, { signal });
  if (response.ok) return readCappedBody(response, MAX_ARCHIVE_BYTES, signal);
  // The body of a refused download is dropped unread, which frees its connection.
  await response.body?.cancel();
  return null;
}
