/*
 * Runs picture jobs away from the window's thread. Each order brings its own port, and its answer
 * or failure goes back through that port alone, so overlapping jobs can't mix up their answers.
 */
import { errorMessage } from "../../../../../shared/text/error-message.ts";
import { pictureJobs } from "./picture-jobs.ts";

export interface PictureOrder {
  job: keyof typeof pictureJobs;
  subjects: unknown[];
  /** Gets the answer. */
  port: MessagePort;
}

export type PictureAnswer = { result: unknown } | { failure: string };

addEventListener("message", async ({ data: { job, subjects, port } }: MessageEvent<PictureOrder>) => {
  try {
    const run = pictureJobs[job] as (...subjects: unknown[]) => Promise<object>;
    const result = await run(...subjects);
    // Bitmaps directly in the result are moved, not copied. A Blob has no such values, so its list
    // is empty.
    const pictures = Object.values(result).filter((value) => value instanceof ImageBitmap);
    port.postMessage({ result } satisfies PictureAnswer, pictures);
  } catch (error) {
    port.postMessage({ failure: errorMessage(error) } satisfies PictureAnswer);
  }
});
