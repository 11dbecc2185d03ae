/*
 * Puts the client program for one version and platform into its own folder and returns the path of
 * its entry point. An installation counts only if the record beside the folder fits the artifact
 * and the entry point has the expected digest. Otherwise the archive is downloaded, compared with
 * its digest, unpacked into a staging folder, tried out and moved into place. The record is
 * written last, so a first attempt that breaks off earlier leaves nothing that counts as
 * installed.
 */
import { randomUUID } from "node:crypto";
import { chmod, mkdir, readFile, rename, rm } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { readCappedBody } from "../../../core/http/read-body.ts";
import { extractClientArchive, safeArchiveEntry } from "../../../core/programs/clients/client-archive.ts";
import type { ClientArtifact } from "../../../core/programs/clients/client-artifact.ts";
import { isClientNewEnough } from "../../../core/programs/clients/client-version.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { digestOf } from "../json.ts";

const MAX_ARCHIVE_BYTES = 128 * 1024 * 1024;
const DOWNLOAD_TIMEOUT_MS = 10 * 60_000;

/**
 * The key is the target folder, since two installations at once would delete and rename the same
 * one.
 */
const installations = new SingleFlight<string, string>();

/** Returns the path of the entry point, whose bytes were verified just now. Installs it if it is missing or changed. */
export async function ensureWecomRuntime(runtimeRoot: string, artifact: ClientArtifact): Promise<string> {
  if (!isAbsolute(runtimeRoot)) throw new Error("WeCom runtime root must be absolute");
  const entrypoint = safeArchiveEntry(artifact.entrypointRelativePath);
  if (!entrypoint) throw new Error("WeCom runtime archive contains an unsafe entry");
  const root = join(runtimeRoot, artifact.version, `${artifact.platform}-${artifact.architecture}`);
  const executable = join(root, entrypoint);
  return installations.run(root, async () => {
    if (await isInstalled(root, executable, artifact)) return executable;
    await install(root, artifact);
    if (await isInstalled(root, executable, artifact)) return executable;
    throw new Error("WeCom runtime installation verification failed");
  });
}

/**
 * Lies beside the folder, not in it, so replacing the folder leaves it alone.
 */
const recordPath = (root: string) => `${root}.runtime.json`;

/**
 * The text is compared as a whole. Another order of keys, or a further key, makes existing
 * installations count as missing.
 */
const recordOf = ({ version, archiveSha256, entrypointRelativePath, entrypointSha256 }: ClientArtifact) =>
  JSON.stringify({
    version,
    packageName: "wecom-cli",
    integrity: archiveSha256,
    entrypointRelativePath,
    entrypointSha256,
  });

async function isInstalled(root: string, executable: string, artifact: ClientArtifact): Promise<boolean> {
  try {
    if ((await readFile(recordPath(root), "utf8")) !== recordOf(artifact)) return false;
    return (await hashFile(executable)).sha256 === artifact.entrypointSha256;
  } catch {
    // What can't be read is installed again.
    return false;
  }
}

async function install(root: string, artifact: ClientArtifact): Promise<void> {
  const archive = await download(artifact.archiveUrl);
  if (digestOf(archive) !== artifact.archiveSha256) throw new Error("WeCom runtime integrity verification failed");
  // Has the same parent as the target, so the rename stays within one folder. The random part
  // keeps attempts of several processes apart.
  const staging = `${root}.staging-${randomUUID()}`;
  try {
    await mkdir(staging, { recursive: true, mode: 0o700 });
    await extractClientArchive(archive, artifact.archiveForm, staging, "WeCom runtime");
    const executable = join(staging, artifact.entrypointRelativePath);
    await chmod(executable, 0o700);
    // Runs before the present folder is deleted, so a client that is too old doesn't cost the
    // installation that is there.
    if (!(await isClientNewEnough("wecom", executable, { WECOM_CLI_CONFIG_DIR: staging })))
      throw new Error("WeCom runtime is too old");
    // A folder can't be renamed onto one that still holds files.
    await rm(root, { recursive: true, force: true });
    await untilFree(() => rename(staging, root));
    await writeFileAtomic(recordPath(root), recordOf(artifact), { mode: 0o600 });
  } finally {
    // After a successful rename this path is gone, which `force` accepts. After a failure it
    // clears the half-made folder.
    await rm(staging, { recursive: true, force: true });
  }
}

async function download(url: string): Promise<Buffer> {
  // The same signal covers the request and the reading of the body, so both together have ten
  // minutes.
  const signal = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS);
  const response = await fetch(url, { redirect: "error", signal });
  if (!response.ok || !response.body) throw new Error("WeCom runtime download failed");
  const archive = await readCappedBody(response, MAX_ARCHIVE_BYTES, signal);
  if (!archive) throw new Error("WeCom runtime archive exceeds limit");
  return archive;
}
