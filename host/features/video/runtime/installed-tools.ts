/*
 * Turns an installed runtime into the named tool paths and template texts that a render works
 * with. Each lookup searches the manifest's record for the one entrypoint that fits, then takes
 * the installed path at the same index. The record and the `InstalledArtifact` must therefore come
 * from the same pair and keep the same order. A missing or ambiguous entrypoint throws, so a
 * returned runtime has all its paths.
 */
import { readFile } from "node:fs/promises";
import type { ProjectTemplate } from "../project/check-template.ts";
import type { InstalledArtifact, InstalledRuntime } from "./install-runtime.ts";
import type { RuntimeArtifact, RuntimePair } from "./manifest.ts";
import { DRIVER_ENTRYPOINT, TEMPLATE_FILES } from "./pins.ts";

export interface RuntimeTools {
  runtimeVersion: string;
  protocolVersion: string;
  nodePath: string;
  driverPath: string;
  chromeHeadlessShellPath: string;
  ffmpegPath: string;
  ffprobePath: string;
  /** For a browser that starts more slowly than the headless shell. */
  captureLimitMs?: number;
}

export interface VideoCorvantaLocalRuntime extends RuntimeTools {
  template: ProjectTemplate;
  /**
   * The whole core record, not just its version, so it includes the digests of the archive and the
   * entrypoints.
   */
  templateIdentity: RuntimeArtifact;
  /** The address prefixes from which the template's lockfile may take its packages. */
  trustedRegistries: readonly string[];
}

export async function loadVideoCorvantaLocalRuntime(
  installed: InstalledRuntime,
  { core, browser }: RuntimePair,
  trustedRegistries: readonly string[],
): Promise<VideoCorvantaLocalRuntime> {
  const { runtimeVersion, protocolVersion } = core;
  // Template files are found through the manifest like the programs, so a file that the core
  // doesn't list is refused before any read.
  const read = (relativePath: string) => readFile(installedEntrypoint(core, installed.core, relativePath), "utf8");
  // The patterns cover both platforms: Node is `node/node.exe` or `node/bin/node`, and the tools
  // may end in `.exe`. The driver is looked up by its exact path and needs no executable flag.
  return {
    runtimeVersion,
    protocolVersion,
    nodePath: platformEntrypoint(core, installed.core, /^node\/(node\.exe|bin\/node)$/),
    driverPath: installedEntrypoint(core, installed.core, DRIVER_ENTRYPOINT),
    chromeHeadlessShellPath: executableEntrypoint(browser, installed.browser),
    ffmpegPath: platformEntrypoint(core, installed.core, /^tools\/ffmpeg(\.exe)?$/),
    ffprobePath: platformEntrypoint(core, installed.core, /^tools\/ffprobe(\.exe)?$/),
    template: {
      protocolVersion,
      packageJson: await read(TEMPLATE_FILES.packageJson),
      packageLock: await read(TEMPLATE_FILES.packageLock),
      thirdPartyNotices: await read(TEMPLATE_FILES.thirdPartyNotices),
    },
    templateIdentity: core,
    trustedRegistries,
  };
}

/** An installed entrypoint belongs to the manifest's entrypoint at the same position. */
function onlyEntrypoint(
  record: RuntimeArtifact,
  installed: InstalledArtifact,
  matches: (entrypoint: RuntimeArtifact["entrypoints"][number]) => boolean,
  refusal: string,
): string {
  // Without a match `findIndex` gives -1, the element is undefined and the next line throws. A
  // match at index 2 yields the path of the third installed entrypoint.
  const path = installed.entrypoints[record.entrypoints.findIndex(matches)]?.path;
  if (!path || record.entrypoints.filter(matches).length > 1) throw new Error(refusal);
  return path;
}

function installedEntrypoint(record: RuntimeArtifact, installed: InstalledArtifact, wanted: string): string {
  const refusal = `Video Corvanta runtime entrypoint is missing: ${wanted}`;
  return onlyEntrypoint(record, installed, ({ relativePath }) => relativePath === wanted, refusal);
}

/**
 * The patterns are anchored at both ends, so `tools/ffmpeg` fits but `tools/ffmpeg-old` doesn't.
 */
function platformEntrypoint(record: RuntimeArtifact, installed: InstalledArtifact, pattern: RegExp): string {
  const refusal = "Video Corvanta runtime executable entrypoint is incomplete";
  return onlyEntrypoint(record, installed, (one) => one.executable && pattern.test(one.relativePath), refusal);
}

/**
 * The browser may list many files, but exactly one of them may be marked executable.
 */
function executableEntrypoint(record: RuntimeArtifact, installed: InstalledArtifact): string {
  return onlyEntrypoint(record, installed, (one) => one.executable, "Video Corvanta browser entrypoint is incomplete");
}
