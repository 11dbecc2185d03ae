/*
 * Renders clips with real processes, from source to finished video, and checks the result, the
 * errors and what stays behind on disk and among the processes. The tests share one trial
 * renderer, which `beforeAll` must have prepared, and keep apart by their workspaces; the test
 * with the killed host has a folder and renderers of its own. Where a render is broken off, its
 * progress first tells that the driver is at work, and `watchDriver` then notes the process group
 * whose end is awaited.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { stagingParentOf } from "../../host/features/video/render/local-renderer.ts";
import { AVATAR_GRID, openTrialRenderer, type TrialClip } from "./renderer.fixture.ts";

const SLOW = 300_000;
const trial = openTrialRenderer();

/**
 * The body goes in as source text, so its braces are evaluated in the scene, where `frame` and
 * `clipCustomization` are in reach.
 */
const sceneOf = (body: string) => `import { useCurrentFrame } from "remotion";
  export const Scene = ({ clipCustomization }) => { const frame = useCurrentFrame(); return ${body}; };`;

/** Reports progress after six frames, and is far from its end then. */
const LONG_CLIP: TrialClip = { source: sceneOf("<h1>{frame}{clipCustomization.styleKey}</h1>"), frames: 600 };

/**
 * Read before `beforeAll` replaces it, so that `afterAll` can put it back.
 */
const { TMPDIR } = process.env;

beforeAll(async () => {
  // Longer than the path of a socket may be.
  process.env.TMPDIR = join(trial.folder, "temporary files ".repeat(5));
  mkdirSync(process.env.TMPDIR);
  expect(await trial.renderer.prepare(), trial.faults.join()).toBe("ready");
}, SLOW);
// An unset variable has to be deleted, because assigning undefined to `process.env` would store
// the word "undefined".
afterAll(() => {
  // Other files run in the same process.
  if (TMPDIR === undefined) delete process.env.TMPDIR;
  else process.env.TMPDIR = TMPDIR;
  trial.close();
});

/**
 * The pattern passes over states that begin with Z: such a process has ended and only waits for
 * its parent to collect it. Doubling the w in `-ww` keeps long commands from being cut, as the
 * search for a folder needs them whole.
 */
const processes = () =>
  [
    ...execFileSync("ps", ["-A", "-ww", "-o", "pgid=,stat=,args="], { encoding: "utf8" }).matchAll(
      /(\d+) +([^Z\s]\S*) +(.*)/g,
    ),
  ].map(([, group, , command]) => ({ group, command: command! }));

/** Returns a function that lists what still runs of the driver that is running now, its browser and its encoder. */
function watchDriver(folder: string): () => string[] {
  // The folder in the command tells this driver from those of other trials. Its group is noted
  // now, because the driver may be gone before its children are.
  const { group } = processes().find(({ command }) => command.includes(folder) && command.includes("driver/index.js"))!;
  const running = () => processes().flatMap((one) => (one.group === group ? one.command : []));
  // Proves that the encoder belongs to the group. Without this, an empty list later on would say
  // nothing about it.
  expect(running().join()).toMatch(/ffmpeg/);
  return running;
}

test("a clip with a picture is rendered into a workspace with an awkward name below a link", {
  timeout: SLOW,
}, async () => {
  mkdirSync(join(trial.folder, "cloud", "C# 演示"), { recursive: true });
  symlinkSync(join(trial.folder, "cloud"), join(trial.folder, "linked"));
  const sourcePath = join(trial.folder, "Portrait.PNG");
  // One flat colour, so that a few pixels of the video are enough to recognise the picture.
  await sharp({ create: { width: 64, height: 64, channels: 3, background: "#D02080" } })
    .png()
    .toFile(sourcePath);
  // Only slot-1 gets the picture; the other three stay empty.
  const slots = [null, "portrait", null, null].map((attachmentId, n) => ({ slotId: `slot-${n}`, attachmentId }));
  const percents: number[] = [];

  const { status, output } = await trial.render(
    {
      ...AVATAR_GRID,
      frames: 36,
      fields: [{ fieldId: "media", kind: "media_slots", value: slots }, AVATAR_GRID.fields![1]!],
      materials: [{ role: "image", attachmentId: "portrait", sourcePath }],
    },
    { workspaceRoot: join(trial.folder, "linked", "C# 演示"), onProgress: (percent) => percents.push(percent) },
  );

  expect(status, trial.faults.join("\n")).toBe("complete");
  expect(readdirSync(output).sort()).toEqual(["preview", "project", "video.mp4", "video.mp4.corvanta-video.json"]);
  expect(readFileSync(join(output, "project/src/Scene.tsx"), "utf8")).toContain('staticFile("asset-001-image.png")');
  expect(readdirSync(stagingParentOf(trial.dataRoot))).toEqual([]);
  expect(percents.at(-1)).toBe(100);
  // The second media card in the last frame, as a player shows it.
  const card = execFileSync("ffmpeg", [
    ...["-v", "error", "-i", join(output, "video.mp4"), "-vf", "select=eq(n\\,35),crop=2:2:1060:250"],
    ...["-frames:v", "1", "-f", "rawvideo", "-pix_fmt", "rgb24", "-"],
  ]);
  // The raw output has three bytes per pixel, so the first three are red, green and blue of one
  // pixel. Encoding shifts colours a little, hence the tolerance. Frame 35 is the last of 36.
  for (const [channel, level] of [0xd0, 0x20, 0x80].entries()) expect(Math.abs(card[channel]! - level)).toBeLessThan(6);
});

test("a refused scene tells why and where, and leaves nothing in the workspace", async () => {
  const workspaceRoot = join(trial.folder, "untouched");
  const source = "export const Scene = ({ clipCustomization }) =>\n  <p>{window.innerWidth}{clipCustomization}</p>;";
  // Line and column count from 1: in the second line, two spaces and "<p>{" come before `window`,
  // which puts it in column 7.
  await expect(trial.render({ source, frames: 30 }, { workspaceRoot })).rejects.toMatchObject({
    name: "VideoCorvantaSourceContractError",
    reason: "forbidden_global",
    diagnostic: { identifier: "window", line: 2, column: 7 },
  });
  // Not even the folder was made, so the refusal comes before anything is written there.
  expect(existsSync(workspaceRoot)).toBe(false);
});

// In the first case `||` stops at the true left side up to frame 19, and from 20 on reads a member
// of undefined. In the second, the opacity is 0 at frames 0 and 29 and reaches 14/15 in the
// middle, so just the two ends are blank.
test.each([
  [
    "throws in its second half",
    "<h1>{frame < 20 || clipCustomization.no.such}</h1>",
    "scene_threw",
    /at frame 2\d: TypeError/,
  ],
  [
    "fades in from a plain ground and out again",
    "<h1 style={{ opacity: Math.min(frame, 29 - frame) / 15 }}>{clipCustomization.styleKey}</h1>",
    "blank_frame",
    /frame 0, 29 of 0 to 29/,
  ],
])(
  "a scene that %s ends before the export, and its correction is rendered into the same place",
  {
    timeout: SLOW,
  },
  async (_, body, failure, message) => {
    const percents: number[] = [];
    const workspaceRoot = join(trial.folder, failure);
    const clip = { source: sceneOf(body), frames: 30, fields: [] };
    const controls = { workspaceRoot, taskId: failure, onProgress: (percent: number) => percents.push(percent) };
    await expect(trial.render(clip, controls)).rejects.toMatchObject({
      failure,
      message: expect.stringMatching(message),
    });
    // The workspace itself may stay, but must be empty.
    expect(readdirSync(workspaceRoot)).toEqual([]);
    // Half of an export would already be 42 %.
    expect(Math.max(...percents)).toBeLessThan(10);

    const corrected = sceneOf("<h1>{frame}{clipCustomization.styleKey}</h1>");
    // Uses the same workspace and task id as the failed attempt, so anything left of that one
    // would get in the way here.
    expect((await trial.render({ ...clip, source: corrected }, controls)).status, trial.faults.join("\n")).toBe(
      "complete",
    );
  },
);

test("what the user keeps in the folder of a scene that throws stays", { timeout: SLOW }, async () => {
  const workspaceRoot = join(trial.folder, "kept");
  // Puts a file into each folder of the workspace as soon as progress is reported, thus before the
  // failure arrives.
  const onProgress = () => {
    for (const name of readdirSync(workspaceRoot)) writeFileSync(join(workspaceRoot, name, "mine.md"), "mine");
  };
  const clip = { source: sceneOf("<h1>{clipCustomization.no.such}</h1>"), frames: 30, fields: [] };
  await expect(trial.render(clip, { workspaceRoot, onProgress })).rejects.toMatchObject({ failure: "scene_threw" });
  const left = readdirSync(workspaceRoot, { recursive: true, encoding: "utf8" }).map((path) => basename(path));
  // The render's folder survives because of the user's file, and that file is all it still holds.
  expect(left).toEqual([expect.stringContaining("corvanta-video-"), "mine.md"]);
});

test("a stop ends the driver, its browser and its encoder, and leaves nothing in the workspace", {
  timeout: SLOW,
}, async () => {
  const stop = new AbortController();
  const underWay = Promise.withResolvers<void>();
  const rendering = trial.render(LONG_CLIP, {
    signal: stop.signal,
    onProgress: (percent) => percent >= 5 && underWay.resolve(),
  });
  // The race also ends when the render finishes or fails early, so the test doesn't wait for
  // progress that won't come.
  await Promise.race([underWay.promise, rendering]);
  const running = watchDriver(trial.folder);
  stop.abort();

  const { status, output } = await rendering;
  // A stop is a result with a status of its own, not a rejection.
  expect(status).toBe("cancelled");
  // Asked repeatedly, since processes need a moment to end after the signal.
  await expect.poll(running).toEqual([]);
  expect(existsSync(output)).toBe(false);
});

test("nothing outlives a host that is killed, and the next one removes what it had staged", {
  timeout: SLOW,
}, async () => {
  const folder = join(trial.folder, "killed");
  // The host runs in a process of its own, so it can be killed without the test runner. Paths and
  // clip are put in as JSON, which escapes their quotes for the script.
  const script = `const { openTrialRenderer } = await import(${JSON.stringify(import.meta.resolve("./renderer.fixture.ts"))});
    await openTrialRenderer(${JSON.stringify(folder)}).render(${JSON.stringify(LONG_CLIP)}, { onProgress: (percent) => percent >= 5 && console.log(percent) });`;
  const host = spawn(process.execPath, ["--input-type=module", "--eval", script], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  let running: () => string[];
  try {
    // The first output means that the render has reached 5 percent, so the driver and its children
    // can be found.
    await once(host.stdout, "data");
    running = watchDriver(folder);
  } finally {
    // SIGKILL can't be caught, so the host has no chance to clean up. In `finally`, it also
    // strikes when the driver wasn't found and the test fails.
    host.kill("SIGKILL");
  }
  await expect.poll(running, { timeout: 60_000 }).toEqual([]);

  // Opening a renderer on the same folder is enough to clear the staged files; neither `prepare`
  // nor `render` is called.
  const next = openTrialRenderer(folder);
  await expect.poll(() => existsSync(stagingParentOf(next.dataRoot))).toBe(false);
  next.close();
});

test("an installation whose driver was changed is replaced", { timeout: SLOW }, async () => {
  // The packed manifest says darwin on whatever system the tests run, and so does this path.
  const root = join(trial.dataRoot, "runtimes/video-corvanta/checkout", `darwin-${process.arch}`);
  const driver = join(root, "core/driver/index.js");
  // A single installation at the start ties the quarantined one below to this test.
  expect(readdirSync(dirname(root))).toHaveLength(1);
  // A comment leaves the driver able to run, so only a check of its contents can notice the
  // change.
  appendFileSync(driver, "// tampered");
  expect(await trial.renderer.prepare()).toBe("ready");
  expect(readFileSync(driver, "utf8")).not.toContain("tampered");
  // The changed installation is set aside under another name, not deleted.
  expect(readdirSync(dirname(root)).filter((name) => name.includes(".quarantine-"))).toHaveLength(1);
});
