/*
 * Tests the runtime manager with two small archives, and the header check with handmade bytes.
 * `setUp` gives each test a new folder and an `ensure` that builds a new manager per call, so
 * whatever calls share must come through the disk or the module. The tests cover sharing and
 * reuse, repair, rollback, refusal of bad records, and links in the cache path.
 */
import { hash } from "node:crypto";
import { readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { extractVideoCorvantaRuntimeArchive } from "./archives/extract-archive.ts";
import { createVideoCorvantaRuntimeEntrypointVerifier } from "./executable-headers.ts";
import { type RuntimeManagerDependencies, VideoCorvantaRuntimeManager } from "./install-runtime.ts";
import type { RuntimeArtifact } from "./manifest.ts";
import { packedArtifact } from "./runtime.fixture.ts";

const core = packedArtifact("core", { "driver/index.js": "driver" });
const browser = packedArtifact("browser", { shell: "browser" });
const [entrypoint] = core.record.entrypoints;

function setUp() {
  const base = createTestFolder();
  const download = vi.fn(async (url: string) => (url.endsWith("core") ? core : browser).archive);
  // `coreChanges` alters only the manifest's record of the core; the archive stays the same. The
  // record and the bytes can so be made to disagree.
  const ensure = (coreChanges: object = {}, changes: Partial<RuntimeManagerDependencies> = {}) =>
    new VideoCorvantaRuntimeManager({
      manifest: { artifacts: [{ ...core.record, ...coreChanges }, browser.record] },
      platform: "darwin",
      architecture: "arm64",
      systemRuntimeRoot: base,
      hardArchiveBytes: 1_000,
      hardUnpackedBytes: 1_000,
      download,
      sha256: async (bytes) => hash("sha256", bytes),
      extract: extractVideoCorvantaRuntimeArchive,
      verifyEntrypoint: async () => {},
      ...changes,
    }).ensureInstalled();
  // The installation lies under its runtime version and then its platform and architecture, which
  // is the folder that later tests tamper with.
  return { base, download, ensure, root: join(base, "1.0", "darwin-arm64") };
}

test("managers that ask at once share one installation, which later ones reuse", async () => {
  const { ensure, download } = setUp();
  const [installed] = await Promise.all([ensure(), ensure()]);
  expect(await ensure()).toEqual(installed);
  // Two downloads are one for the core and one for the browser. Separate installations by the two
  // managers would have taken four.
  expect(download).toHaveBeenCalledTimes(2);
  expect(readFileSync(installed.browser.entrypoints[0]!.path, "utf8")).toBe("browser");
});

test("an entrypoint that has become a link is installed anew, and the old folder is kept aside", {
  tags: "posix",
}, async () => {
  const { ensure, root } = setUp();
  const driver = (await ensure()).core.entrypoints[0]!.path;
  // The link leads to the very same bytes, so their digest still matches. Only a check for links
  // can tell that something has changed.
  renameSync(driver, `${driver}.moved`);
  symlinkSync(`${driver}.moved`, driver);
  await ensure();
  expect(readdirSync(dirname(root))).toEqual(["darwin-arm64", expect.stringContaining("darwin-arm64.quarantine-")]);
});

test("the former installation comes back when the new one fails in its place", async () => {
  const { ensure, root } = setUp();
  await ensure();
  // This file is in no archive, so finding it at the end shows that the old folder itself came
  // back and not a fresh copy.
  writeFileSync(join(root, "former"), "");
  // Passes in the staging folder only. The existing installation is therefore rejected, the new
  // one passes while staged, and then fails once it has been moved into place.
  const verifyEntrypoint = async (path: string) => expect(path).toContain("staging");
  await expect(ensure({}, { verifyEntrypoint })).rejects.toThrow("promotion verification failed");
  expect(readdirSync(root)).toContain("former");
});

// Each row changes one thing in a valid core record. A second `browser` leaves the pair without a
// core. `DRIVER\index.js` is the same path as `driver/index.js` once case and separators are
// ignored. 1,001 bytes exceed the hard limit of 1,000, while 999 are within it but differ from the
// real archive. The core unpacks to the 6 bytes of `driver`, not 7, and the path `driver` names a
// folder.
test.each([
  [{ kind: "browser" }, "manifest is incomplete for darwin-arm64"],
  [{ protocolVersion: "2" }, "pair is inconsistent"],
  [{ remotionVersion: "1" }, "remotionVersion is invalid"],
  [{ archiveKind: "zip" }, "record is malformed"],
  [{ runtimeVersion: ".." }, "record is malformed"],
  [{ entrypoints: [entrypoint, { ...entrypoint, relativePath: "DRIVER\\index.js" }] }, "entrypoint is malformed"],
  [{ archiveBytes: 1_001 }, "archive size limit exceeded"],
  [{ archiveBytes: 999 }, "archive declared size mismatch"],
  [{ archiveSha256: "0".repeat(64) }, "archive integrity failed"],
  [{ unpackedBytes: 7 }, "unpacked declared size mismatch"],
  [{ entrypoints: [{ ...entrypoint, relativePath: "driver" }] }, "entrypoint is unsafe"],
  [{ entrypoints: [{ ...entrypoint, sha256: "0".repeat(64) }] }, "entrypoint integrity failed"],
])("a core with %j is refused, and nothing of it stays", async (changes, words) => {
  const { ensure, base } = setUp();
  await expect(ensure(changes)).rejects.toThrow(words);
  // The version's folder may remain, but no staging folder, archive or half-made installation
  // within it.
  expect(readdirSync(base, { recursive: true }).filter((path) => path !== "1.0")).toEqual([]);
});

test("a link on the way to the installation is refused before any download", { tags: "posix" }, async () => {
  const { ensure, download, root } = setUp();
  // The version's folder is itself the link here, so the installation would land outside the base
  // folder.
  symlinkSync(createTestFolder(), dirname(root));
  await expect(ensure()).rejects.toThrow("cache path is unsafe");
  expect(download).not.toHaveBeenCalled();
});

/**
 * Two bytes of magic and 58 of padding reach byte 60, where `40000000` puts the header at 64. The
 * machine type is little-endian: `6486` is read as 34404, which is `x64`.
 */
const pe = (machine: string) => `4d5a${"00".repeat(58)}4000000050450000${machine}`;
/**
 * Four bytes of processor type and 16 of padding make one record of 20 bytes, the step that
 * belongs to `cafebabe`.
 */
const slice = (processor: string) => processor + "00".repeat(16);

// The universal file with two slices fits through its second one. A count of `ffffffff` is refused
// although its first slice would match, because the file is far too short for it. The shell script
// is long enough to be read but has no known magic number.
test.each([
  ["win32", "x64", pe("6486"), true],
  ["win32", "arm64", pe("6486"), false],
  ["win32", "x64", pe("4c01"), false],
  ["darwin", "arm64", "cffaedfe0c000001", true],
  ["darwin", "arm64", `cafebabe00000002${slice("01000007")}${slice("0100000c")}`, true],
  ["darwin", "arm64", `cafebabe00000001${slice("01000007")}`, false],
  ["darwin", "arm64", `cafebabeffffffff${slice("0100000c")}`, false],
  ["darwin", "x64", Buffer.from("#!/bin/sh\n").toString("hex"), false],
])("for %s on %s, the executable %s fits: %s", async (platform, architecture, hex, fits) => {
  const path = join(folderWith({ program: Buffer.from(hex, "hex") }), "program");
  const verifyMacSignature = vi.fn(async () => {});
  const verify = createVideoCorvantaRuntimeEntrypointVerifier({ verifyMacSignature });
  const verified = verify(path, { platform, architecture } as RuntimeArtifact, true);
  await (fits ? verified : expect(verified).rejects.toThrow("architecture mismatch"));
  // The signature is looked at only after the architecture fits, and never for Windows.
  expect(verifyMacSignature).toHaveBeenCalledTimes(fits && platform === "darwin" ? 1 : 0);
});
