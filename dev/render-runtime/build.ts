// Prints the path of the manifest of this checkout's render runtime, which it packs first if its sources have changed.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { findBrowser } from "../../desktop/checkout/browser.ts";
import { programsOnPath } from "../../host/core/programs/find-program.ts";
import { sha256OfText } from "../../host/features/video/files/text-digest.ts";
import { manifestName } from "../../host/features/video/runtime/manifest-file.ts";
import { builtFolder, checkout, newestChange } from "../build/when-outdated.ts";

/**
 * What the packed runtime depends on. A file missing from this list can change without a new pack,
 * so whatever the runtime comes to import belongs here.
 */
const SOURCES = [
  "dev/render-runtime",
  "host/features/video/capture/pipe-frames.ts",
  "host/features/video/files/artifacts.ts",
  "host/features/video/runtime/pins.ts",
  "host/features/video/verification",
  "shared/video/limits.ts",
  "shared/video/render-failure.ts",
  "package-lock.json",
];

function findProgram(name: string): string {
  const [found] = programsOnPath(name);
  if (!found) throw new Error(`Videos are rendered with ${name}, which was not found. Install it and try again.`);
  return found;
}

const programs = {
  node: process.execPath,
  ffmpeg: findProgram("ffmpeg"),
  ffprobe: findProgram("ffprobe"),
  browser: findBrowser(),
};
/**
 * Hashed into the folder's name, so another checkout, program path, user or newer source leads to
 * another folder and a fresh pack.
 */
const inputs = [checkout, programs, process.getuid?.(), SOURCES.map((path) => newestChange(join(checkout, path)))];
const folder = join(builtFolder, "render-runtime", sha256OfText(JSON.stringify(inputs)).slice(0, 12));
// An existing folder is taken as it is. The packer is imported only when it is needed, which keeps
// the usual run short.
if (!existsSync(folder)) await (await import("./pack.ts")).packRuntime(folder, programs);
console.log(join(folder, manifestName("darwin", process.arch)));
