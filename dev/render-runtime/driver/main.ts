// The render driver:
//   render PROJECT PREVIEW MP4 | retry_export PROJECT MP4 | retry_preview PROJECT PREVIEW
// Its standard output carries progress frames and nothing else.
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { basename, join, resolve } from "node:path";
import { PROJECT_MANIFEST } from "../../../host/features/video/files/artifacts.ts";
import type { ProjectManifest } from "../../../host/features/video/project/write-project.ts";
import type { VideoCorvantaRenderProgressFrame } from "../../../host/features/video/render/progress-frames.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { ExplainedRenderError } from "../../../shared/video/render-failure.ts";
import { BROWSER_FILE, CORE_FILES } from "../layout.ts";
import { Browser } from "./browser.ts";
import { exportMp4 } from "./export.ts";
import { type Clip, writePreview } from "./preview.ts";
import { SceneFailure } from "./scene-page.ts";

/**
 * Paths start from this module's folder, so the working directory of the host doesn't matter.
 */
const core = (file: string) => join(import.meta.dirname, "..", file);
const report = (frame: VideoCorvantaRenderProgressFrame) => process.stdout.write(`${JSON.stringify(frame)}\n`);

/** The driver leads a process group of its own, so nothing tells it when the host is killed. */
const hostIsGone = new Promise((gone) => {
  // The parent's id is noted once at the start. When the parent dies, the system gives this
  // process another one, and the poll sees the id change.
  const host = process.ppid;
  // Without unref the timer would keep a finished driver alive.
  setInterval(() => process.ppid === host || gone(undefined), 200).unref();
  // A write to a pipe that nobody reads any more also shows that the host is gone. Without a
  // listener, that error event would end the process on the spot.
  for (const stream of [process.stdout, process.stderr]) stream.on("error", gone);
});

async function readClip(project: string): Promise<Clip> {
  const read = (file: string) => readFile(join(project, file), "utf8");
  const { sceneHash, durationFrames, sourceFiles, assets }: ProjectManifest = JSON.parse(await read(PROJECT_MANIFEST));
  return {
    sceneHash,
    durationFrames,
    props: JSON.parse(await read("props.json")),
    modules: await Promise.all(
      sourceFiles.map(async ({ relativePath }) => ({ relativePath, source: await read(relativePath) })),
    ),
    assets: Object.fromEntries(assets.map(({ relativePath }) => [basename(relativePath), join(project, relativePath)])),
  };
}

/**
 * Hands the clip back so that render can export it without reading the project again.
 */
async function makePreview(project: string, preview: string): Promise<Clip> {
  const clip = await readClip(project);
  // The compiler is loaded by its path at run time; preview.ts imports no more than its types.
  const ts = createRequire(import.meta.url)(core(CORE_FILES.compiler));
  await writePreview(preview, clip, { ts, player: await readFile(core(CORE_FILES.player), "utf8") });
  report({ stage: "preview", completed: 1, total: 1, detail: "steps" });
  return clip;
}

async function render(project: string, preview: string, mp4: string): Promise<void> {
  // It starts while the scene is compiled.
  await using browser = new Browser(core(join("..", "browser", BROWSER_FILE)));
  // This disposal can come in addition to the one at the end of the scope.
  void hostIsGone.then(() => browser[Symbol.asyncDispose]());
  const clip = await makePreview(project, preview);
  const total = clip.durationFrames;
  // The host reads at most 64 KiB of progress.
  const step = Math.ceil(total / 100);
  // At most 100 lines result. For 250 frames the step is 3: frames 3, 6 and so on to 249 are
  // reported, then 250 because it is the last.
  function onFrame(completed: number): void {
    if (completed % step === 0 || completed === total) report({ stage: "export", completed, total, detail: "frames" });
  }
  try {
    await exportMp4({ clip, preview, mp4, browser, ffmpeg: core(CORE_FILES.ffmpeg), onFrame });
  } catch (error) {
    // A scene that hangs or reaches outside must not be left for anybody to open.
    if (error instanceof SceneFailure) await rm(preview, { recursive: true });
    // After any other failure the finished preview stays where it is.
    throw error;
  }
}

/**
 * The preview goes into a child of the new folder because writePreview insists on creating its
 * folder itself. The whole temporary folder goes again, whether the export succeeds or fails.
 */
async function exportAgain(project: string, mp4: string): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), "export-"));
  await render(project, join(folder, "preview"), mp4).finally(() => rm(folder, { recursive: true, force: true }));
}

const operations = new Map<string, (...paths: string[]) => Promise<unknown>>([
  ["render", render],
  ["retry_export", exportAgain],
  ["retry_preview", makePreview],
]);

try {
  const [name = "", ...paths] = process.argv.slice(2);
  const operation = operations.get(name);
  // A function's length is the number of its declared parameters: three for render, two for the
  // others. An unknown name gives undefined, which equals no count, so it ends in the same error.
  if (operation?.length !== paths.length) throw new Error(`Unknown command: ${process.argv.slice(2).join(" ")}`);
  // ScenePage compares folders as text, so the paths must be absolute and without a trailing
  // slash.
  await operation(...paths.map((path) => resolve(path)));
  // Comes after the operation has settled, which for an export includes closing the browser.
  report({ stage: "completion", completed: 1, total: 1, detail: "steps" });
} catch (error) {
  const failure = error instanceof ExplainedRenderError ? `[${error.failure}] ` : "";
  // The host keeps the last 2,000 characters.
  process.stderr.write(`${failure}${errorMessage(error).slice(0, 1_900)}\n`);
  // Setting the code instead of calling exit lets the message above be written out first.
  process.exitCode = 1;
}
