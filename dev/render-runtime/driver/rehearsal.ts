// A look at a few frames before minutes are spent on all of them.
import { analyzeVideoCorvantaPixels } from "../../../host/features/video/verification/blank-frame.ts";
import { sampleFrames } from "../../../host/features/video/verification/frame-samples.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../shared/video/limits.ts";
import { decodePicture } from "./encoder.ts";
import { SceneFailure, type ScenePage } from "./scene-page.ts";

/** Besides the frames that the host will inspect, so that a scene which fails in one of its parts fails here. */
const STEPS = 12;

/** Rejects with what the scene threw, or with every frame that the host would find blank, so that one correction can do. */
export async function rehearse(pages: readonly ScenePage[], count: number, ffmpeg: string): Promise<void> {
  const inspected = sampleFrames(count).map(({ frame }) => frame);
  const steps = Array.from({ length: STEPS }, (_, step) => Math.floor(((count - 1) * step) / STEPS));
  const frames = [...new Set([...inspected, ...steps])];
  const blank: number[] = [];
  await Promise.all(
    pages.map(async (page, index) => {
      for (const frame of frames.filter((_, place) => place % pages.length === index)) {
        const picture = await page.capture(frame);
        if (inspected.includes(frame) && (await isBlank(picture, ffmpeg))) blank.push(frame);
      }
    }),
  );
  if (blank.length === 0) return;
  const list = blank.sort((one, other) => one - other).join(", ");
  throw new SceneFailure(
    "blank_frame",
    `One flat colour fills frame ${list} of 0 to ${count - 1}. The first, the middle and the last frame must each show something.`,
  );
}

async function isBlank(picture: Buffer, ffmpeg: string): Promise<boolean> {
  const { width, height } = VIDEO_CORVANTA_VIDEO_PROFILE;
  return !analyzeVideoCorvantaPixels(await decodePicture(ffmpeg, picture), width, height, 3);
}
