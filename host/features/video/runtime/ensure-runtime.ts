/*
 * Brings the pieces of the runtime's installation together. The manifest gives the pair of
 * artifacts for this platform; the manager gets the functions that download, hash, extract and
 * verify, and returns the installed runtime; the tools are then looked up in it. The manager does
 * none of that work with functions of its own choosing, which lets tests replace them.
 */
import { subtle } from "node:crypto";
import { access, constants } from "node:fs/promises";
import { downloadVideoCorvantaRuntimeArchive } from "./archives/download-archive.ts";
import { createVideoCorvantaRuntimeEntrypointVerifier, type VerifyEntrypoint } from "./executable-headers.ts";
import { VideoCorvantaRuntimeManager } from "./install-runtime.ts";
import { loadVideoCorvantaLocalRuntime, type VideoCorvantaLocalRuntime } from "./installed-tools.ts";
import { resolveVideoCorvantaRuntimePair } from "./manifest.ts";
import { readRuntimeManifest, readTrustedRegistries } from "./manifest-file.ts";
import { verifyVideoCorvantaMacSignature } from "./run-tools.ts";

export interface RuntimeSetting {
  manifestPath: string;
  platform: string;
  architecture: string;
  dataRoot?: string | undefined;
  systemRuntimeRoot?: string | undefined;
  /** A checkout's runtime holds unsigned scripts that start the machine's own programs. Their digests are still checked. */
  isCheckoutRuntime?: boolean;
}

/**
 * Upper bounds of 1 GiB packed and 3 GiB unpacked, set here and not taken from the manifest.
 */
const MAX_RUNTIME_ARCHIVE_BYTES = 1024 ** 3;
const MAX_RUNTIME_UNPACKED_BYTES = 3 * 1024 ** 3;

/**
 * Tests only the permission to run or to read. Scripts have no executable header from which an
 * architecture could be read.
 */
const verifyScript: VerifyEntrypoint = (path, _, executable) =>
  access(path, executable ? constants.X_OK : constants.R_OK);

/** Reads the manifest afresh, verifies or installs its runtime, and finds the tools in it. */
export async function ensureVideoCorvantaProductionRuntime(
  setting: RuntimeSetting,
): Promise<VideoCorvantaLocalRuntime> {
  const manifest = await readRuntimeManifest(setting.manifestPath);
  const pair = resolveVideoCorvantaRuntimePair(manifest, setting.platform, setting.architecture);
  const trustedRegistries = await readTrustedRegistries(setting.manifestPath);
  const manager = new VideoCorvantaRuntimeManager({
    ...setting,
    manifest,
    hardArchiveBytes: MAX_RUNTIME_ARCHIVE_BYTES,
    hardUnpackedBytes: MAX_RUNTIME_UNPACKED_BYTES,
    download: downloadVideoCorvantaRuntimeArchive,
    // Written as lower-case hex, two digits a byte, so a digest has 64 characters.
    sha256: async (bytes) => Buffer.from(await subtle.digest("SHA-256", bytes as BufferSource)).toString("hex"),
    // Imported at the first extraction, so a start that finds its runtime installed does not load
    // the archive libraries.
    extract: async (...args) =>
      (await import("./archives/extract-archive.ts")).extractVideoCorvantaRuntimeArchive(...args),
    verifyEntrypoint: setting.isCheckoutRuntime
      ? verifyScript
      : createVideoCorvantaRuntimeEntrypointVerifier({ verifyMacSignature: verifyVideoCorvantaMacSignature }),
  });
  return loadVideoCorvantaLocalRuntime(await manager.ensureInstalled(), pair, trustedRegistries);
}
