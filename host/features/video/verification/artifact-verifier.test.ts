/*
 * Runs the verifier with the real probe on previews and films made in temporary folders. Frames of
 * a preview come from a fake capture that writes tiny images, while films are encoded by the
 * installed ffmpeg and measured with ffprobe, so both programs must be present. The last test
 * calls the pixel analysis directly to pin down its thresholds.
 */
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test, vi } from "vitest";
import { failureOf } from "../../../../shared/video/render-failure.ts";
import { installedProgram } from "../../../core/programs/find-program.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import type { CaptureRequest } from "../capture/capture-request.ts";
import { executeVideoCorvantaProbe } from "../runtime/run-tools.ts";
import { ProductionVideoCorvantaArtifactProbe } from "./artifact-probe.ts";
import { VideoCorvantaArtifactVerifier } from "./artifact-verifier.ts";
import { analyzeVideoCorvantaPixels } from "./blank-frame.ts";

/**
 * Leaving out the frame number makes all captures count as filled.
 */
function setUp(blankFrame?: number) {
  const capturePlayerTarget = vi.fn(async ({ frame, output }: CaptureRequest) => {
    // Two pixels in a row: a black one and one whose blue is 8, just enough of a difference to be
    // seen. With 7 the image counts as one flat colour, so the chosen frame is blank.
    const pixels = Buffer.from([0, 0, 0, 0, 0, frame === blankFrame ? 7 : 8]);
    await sharp(pixels, { raw: { width: 2, height: 1, channels: 3 } }).toFile(output);
  });
  const probe = new ProductionVideoCorvantaArtifactProbe({
    ffmpegPath: installedProgram("ffmpeg"),
    ffprobePath: installedProgram("ffprobe"),
    execute: executeVideoCorvantaProbe,
    capturePlayerTarget,
  });
  return { verifier: new VideoCorvantaArtifactVerifier(probe), capturePlayerTarget };
}

/**
 * Attribute values are written with double quotes, single quotes and none, so the probe has to
 * read all three forms.
 */
const PAGE = `<html data-corvanta-probe-protocol="frame-query-v2" data-corvanta-scene-hash="scene"
  data-corvanta-autoplay-count="1" data-corvanta-final-hold='true' data-corvanta-replay=true><img src="data:,">`;
/**
 * Files given by a test replace those of the same name or are added to them, which lets a case
 * spoil one file of a valid preview.
 */
const previewWith = (files: Record<string, string> = {}) =>
  folderWith({
    "index.html": PAGE,
    "corvanta-preview.json": '{ "sceneHash": "scene", "durationFrames": 150 }',
    ...files,
  });

test("a preview is judged by three of its frames", async () => {
  const { verifier, capturePlayerTarget } = setUp();
  // The preview says it has 150 frames, so frames 0, 74 and 149 are captured. Asking for 151 still
  // passes, because each sample may be one frame off; asking for 149 fails, since frame 149 lies
  // past the last one, 148.
  await verifier.verifyPreview(previewWith(), "scene", 151);
  expect(capturePlayerTarget.mock.calls.map(([{ frame }]) => frame)).toEqual([0, 74, 149]);
  await expect(verifier.verifyPreview(previewWith(), "scene", 149)).rejects.toThrow("samples are invalid");
  await expect(verifier.verifyPreview(previewWith(), "other", 150)).rejects.toThrow("scene hash mismatch");
  // A blank capture in a preview comes out as a policy failure, which the verifier tests before it
  // looks at the samples.
  await expect(setUp(74).verifier.verifyPreview(previewWith(), "scene", 150)).rejects.toThrow("policy is invalid");
});

// In the first case the page is unchanged, but a second autoplay mark in a script is enough to
// spoil the playback facts.
test.each([
  [{ "more.js": `'data-corvanta-autoplay-count="1"'` }, "playback is invalid"],
  [{ "index.html": PAGE.replace("v2", "v1") }, "probe protocol is unavailable"],
  [{ "1/2/3/4/5/6/7/a.txt": "" }, "depth limit exceeded"],
])("a preview with %j is refused", async (files, words) => {
  await expect(setUp().verifier.verifyPreview(previewWith(files), "scene", 150)).rejects.toThrow(words);
});

test("a preview that refers to the network is never opened", async () => {
  const { verifier, capturePlayerTarget } = setUp();
  const preview = previewWith({ "index.html": `${PAGE}<a href="https://a.example">` });
  await expect(verifier.verifyPreview(preview, "scene", 150)).rejects.toThrow("policy is invalid");
  // The message alone wouldn't show when the reference was noticed; this proves that it was found
  // before the page was rendered.
  expect(capturePlayerTarget).not.toHaveBeenCalled();
});

// The rows differ from the first, good film in one respect: two frames too few, an added sound
// track where silence is asked for, 29.97 instead of 30 frames a second, and a picture of one flat
// colour.
test.each([
  ["testsrc=s=1920x1080:r=30", 4, undefined],
  ["testsrc=s=1920x1080:r=30", 6, "mp4 metadata is invalid"],
  ["testsrc=s=1920x1080:r=30[out0];sine=d=0.1[out1]", 4, "mp4 metadata is invalid"],
  ["testsrc=s=1920x1080:r=30000/1001", 4, "mp4 profile is invalid"],
  ["color=s=1920x1080:r=30", 4, "samples are invalid"],
])("a film of %s with 4 frames, where %i were asked for: %s", async (source, frames, words) => {
  // The scene hash of a film is kept in a JSON file beside it, named after the film.
  const mp4 = join(folderWith({ "a.mp4.corvanta-video.json": '{ "sceneHash": "scene" }' }), "a.mp4");
  const format = ["-frames:v", "4", "-pix_fmt", "yuv420p", "-preset", "ultrafast"];
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", source, ...format, mp4]);
  const verified = setUp().verifier.verifyMp4(mp4, "scene", frames, "silent");
  await (words ? expect(verified).rejects.toThrow(words) : verified);
  // A promise that resolves gives undefined here, and a rejected one gives the failure read from
  // its error. Only the flat colour has an explained failure; the other refusals carry none.
  expect(await verified.catch(failureOf)).toBe(source.startsWith("color") ? "blank_frame" : undefined);
});

// Of 300 pixels one percent, so 3, must be opaque. Two are, and they differ clearly, but the third
// has an alpha of 15 and doesn't count. Raising that alpha, the byte at index 11, to 16 makes up
// the number.
test("a frame that is nearly all transparent is blank, however varied the rest is", () => {
  const pixels = new Uint8Array(300 * 4);
  pixels.set([0, 0, 0, 255, 200, 0, 0, 255, 0, 0, 0, 15]);
  expect(analyzeVideoCorvantaPixels(pixels, 300, 1, 4)).toBe(false);
  pixels[11] = 16;
  expect(analyzeVideoCorvantaPixels(pixels, 300, 1, 4)).toBe(true);
});
