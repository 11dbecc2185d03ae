// Packs a client's executable as its publisher would, so that the host installs and verifies it like a pinned build.
import { existsSync } from "node:fs";
import { mkdir, readFile, realpath, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { buffer } from "node:stream/consumers";
import { create } from "tar";
import type { ClientArtifact } from "../../host/core/programs/clients/client-artifact.ts";
import { writeFileAtomic } from "../../host/core/storage/atomic-file.ts";
import { hashFile } from "../../host/core/storage/file-digest.ts";
import { bytes } from "../gateway/answer.ts";
import { startLoopbackServer } from "../practice/loopback-server.ts";

/** The archive is kept in the folder, so an unchanged client is neither packed nor installed again. */
export async function packClient(executable: string, folder: string): Promise<ClientArtifact> {
  const path = await realpath(executable);
  const entrypointSha256 = (await hashFile(path)).sha256;
  const version = `local-${entrypointSha256.slice(0, 12)}`;
  const archive = join(folder, `${basename(path)}-${version}.tar.gz`);
  if (!existsSync(archive)) {
    const packed = create({ cwd: dirname(path), gzip: true, portable: true, noMtime: true }, [basename(path)]);
    await writeFileAtomic(archive, await buffer(packed));
  }
  const server = await startLoopbackServer(async () => bytes(await readFile(archive), "application/gzip"));
  return {
    platform: process.platform,
    architecture: process.arch,
    artifactKind: "standalone",
    version,
    archiveUrl: `${server.origin}/${version}.tar.gz`,
    archiveForm: "tar.gz",
    archiveSha256: (await hashFile(archive)).sha256,
    entrypointRelativePath: basename(path),
    entrypointSha256,
  };
}

/** Writes an executable that runs a script of the checkout. A client gets no search path, so Node is named in full. */
export async function writeLauncher(path: string, script: string, ...leadingArguments: string[]): Promise<void> {
  const words = [process.execPath, script, ...leadingArguments].map((word) => `'${word.replaceAll("'", "'\\''")}'`);
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, `#!/bin/sh\nexec ${words.join(" ")} "$@"\n`, { mode: 0o700 });
}
