// @module-tag posix
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { promoteVideoCorvantaArtifact } from "../publishing/promote-artifact.ts";
import { NodeVideoCorvantaChildProcessPort } from "./child-process.ts";
import type { PriorRender, RenderJob } from "./render-job.ts";
import { VideoCorvantaRenderService } from "./render-service.ts";

/** The driver is a shell script. An artifact is good if it holds the word "good". */
const DRIVER_TOOLS = `
  preview() { mkdir "$1"; echo $2 > "$1/content"; }
  film() { echo $2 > "$1"; echo > "$1.corvanta-video.json"; }
  hang() { printf '{"stage":"export","completed":0,"total":1,"detail":"frames"}\\n'; sleep 600; }`;
/**
 * Used for the job and for the earlier render alike, so a retry matches unless a test changes one
 * of them.
 */
const identity = { sceneHash: "scene", runtimeVersion: "1", protocolVersion: "1" };

/** A progress frame stops the job. */
async function execute(scripts: Record<string, string>, changes: Partial<RenderJob> = {}) {
  // Each script becomes a branch of the shell's `case` on the operation. An operation without a
  // script exits with 9, so a retry that a test doesn't provide for simply fails.
  const cases = Object.entries(scripts).map(([operation, script]) => `${operation}) ${script};;`);
  const driver = `${DRIVER_TOOLS}\ncase $1 in ${cases.join(" ")} *) exit 9;; esac`;
  const stagingRoot = folderWith({ driver, "project/content": "good\n" });
  const [project, preview, mp4] = ["project", "preview", "video.mp4"].map((name) => join(stagingRoot, name)) as [
    string,
    string,
    string,
  ];
  // `echo` ends its text with a newline, so an artifact written as "good" reads "good\n". A failed
  // `expect` rejects, which is how the verifier reports a bad artifact.
  const verifyMp4 = async (path: string) => expect(readFileSync(path, "utf8")).toBe("good\n");
  const verifyFolder = (path: string) => verifyMp4(join(path, "content"));
  // Aborted by the first progress frame, which only `hang` prints. As `hang` comes last in its
  // scripts, the artifacts are already written when the stop arrives.
  const stop = new AbortController();
  const service = new VideoCorvantaRenderService({
    nodePath: "/bin/sh",
    driverPath: join(stagingRoot, "driver"),
    child: new NodeVideoCorvantaChildProcessPort({ timeoutMs: 30_000 }),
    verifier: { verifyProject: verifyFolder, verifyPreview: verifyFolder, verifyMp4 },
    promote: promoteVideoCorvantaArtifact,
    onProgress: () => stop.abort(),
  });
  const paths = { stagingRoot, outputRoot: createTestFolder(), project, preview, mp4 };
  const job: RenderJob = {
    operation: "render",
    ...paths,
    ...identity,
    durationFrames: 30,
    audio: "silent",
    ...changes,
  };
  const { status, artifacts } = await service.execute(job, stop.signal);
  // Reads `job.outputRoot`, not the one in `paths`, because `changes` may replace it. The sidecars
  // end in .json and are left out.
  const published = readdirSync(job.outputRoot).filter((name) => !name.endsWith(".json"));
  return `${status}: ${artifacts.map((slot) => slot.verificationState).join(" ")}; ${published.join(" ")}`.trim();
}

// The three states are those of the project, the preview and the video, in that order. In the
// fourth case the first run leaves a good preview and exits with 1, then the export retry delivers
// the film, so the job is still complete. A stop during the first run publishes nothing, while one
// during a retry keeps the project and preview.
test.each([
  [{ render: "preview $3 good; film $4 good" }, "complete: verified verified verified; preview project video.mp4"],
  [{ render: "preview $3 bad; film $4 good" }, "partial: verified failed verified; project video.mp4"],
  [
    { render: "preview $3 good; film $4 good; printf '{'" },
    "partial: verified verified verified; preview project video.mp4",
  ],
  [
    { render: "preview $3 good; exit 1", retry_export: "film $3 good" },
    "complete: verified verified verified; preview project video.mp4",
  ],
  [{ render: "preview $3 good", retry_export: "film $3 bad" }, "partial: verified verified failed; preview project"],
  [
    { render: "preview $3 good", retry_export: "film $3 good; hang" },
    "partial: verified verified failed; preview project",
  ],
  [{ render: "preview $3 good; film $4 good; hang" }, "cancelled: missing missing missing;"],
])("the driver %j ends in %s", async (scripts, outcome) => {
  expect(await execute(scripts)).toBe(outcome);
});

test("a retry starts from the published project, and only while that is intact", async () => {
  const outputRoot = folderWith({ "project/content": "good\n", "preview/content": "good\n" });
  // Describes a render whose video failed: project and preview are there, and the mp4 has no path.
  const retry: PriorRender = {
    project: { path: join(outputRoot, "project"), verified: true, ...identity },
    preview: { path: join(outputRoot, "preview"), verified: true },
    mp4: { path: null, verified: false },
  };
  // The film's text is read from the project passed to the driver, so the video is good only if
  // that project is.
  const again = (changes: Partial<RenderJob> = {}) =>
    execute(
      { retry_export: "film $3 $(cat $2/content)" },
      { operation: "retry_export", outputRoot, retry, ...changes },
    );

  await expect(again({ runtimeVersion: "2" })).rejects.toThrow("retry identity is invalid");
  // The target is the published place instead of one in staging.
  await expect(again({ mp4: join(outputRoot, "video.mp4") })).rejects.toThrow("retry target is invalid");
  expect(await again()).toBe("complete: verified verified verified; preview project video.mp4");
  // Has to come after the successful retry, since it spoils the project that one needed.
  writeFileSync(join(outputRoot, "project/content"), "another");
  // The project now fails its check, so no video is made, although the intact preview is still
  // verified.
  expect(await again()).toMatch(/^failed: failed verified missing/);
});
