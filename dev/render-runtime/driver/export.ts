import { rm, writeFile } from "node:fs/promises";
import { availableParallelism } from "node:os";
import { mp4Sidecar } from "../../../host/features/video/files/artifacts.ts";
import type { Browser } from "./browser.ts";
import { encodeMp4, FRAME_FORMAT } from "./encoder.ts";
import type { Clip } from "./preview.ts";
import { rehearse } from "./rehearsal.ts";
import { ScenePage } from "./scene-page.ts";

export interface Export {
  clip: Clip;
  preview: string;
  mp4: string;
  browser: Browser;
  ffmpeg: string;
  onFrame(done: number): void;
}

/** A page mostly waits for its next paint, so several make better use of the machine. */
const PAGES = Math.min(4, Math.ceil(availableParallelism() / 2));

export async function exportMp4({ clip, preview, mp4, browser, ffmpeg, onFrame }: Export): Promise<void> {
  const pages = Array.from(
    { length: Math.min(PAGES, clip.durationFrames) },
    () => new ScenePage(browser, preview, FRAME_FORMAT),
  );
  await Promise.all(pages.map((page) => page.open()));
  await rehearse(pages, clip.durationFrames, ffmpeg);
  try {
    await encodeMp4(ffmpeg, captureFrames(pages, clip.durationFrames, onFrame), mp4);
  } catch (error) {
    await rm(mp4, { force: true });
    throw error;
  }
  await writeFile(mp4Sidecar(mp4), `${JSON.stringify({ sceneHash: clip.sceneHash })}\n`);
}

/** The pages take the frames in turn. Each begins its next as soon as its last is handed on. */
async function* captureFrames(pages: ScenePage[], count: number, onFrame: Export["onFrame"]): AsyncGenerator<Buffer> {
  function begin(frame: number): Promise<Buffer> {
    const picture = pages[frame % pages.length]!.capture(frame);
    // Its failure is thrown when its turn comes.
    picture.catch(() => {});
    return picture;
  }
  const underWay = pages.map((_, frame) => begin(frame));
  for (let frame = 0; frame < count; frame++) {
    const picture = await underWay.shift()!;
    if (frame + pages.length < count) underWay.push(begin(frame + pages.length));
    yield picture;
    onFrame(frame + 1);
  }
}
