import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { type CompressedImage, PromptCorvantaCompressionEnvironmentUnavailableError } from "./compress-image.ts";
import type { CompressionAnswer } from "./compress-worker.ts";

/** A decoded photo takes some 50 MB, so that a whole folder of them at a time would exhaust the machine. */
const oneByOne = createSerialQueue();

/** Takes a file, or a picture as a data address. */
export const compressPromptCorvantaReferenceFile = (picture: Blob | string): Promise<CompressedImage> =>
  oneByOne(async () => {
    const worker = new Worker(new URL("./compress-worker.ts", import.meta.url), { type: "module" });
    try {
      const answer = await answerOf(worker, picture);
      if (answer === "failed") throw new Error("The picture can't be decoded.");
      if (answer !== "unavailable") return answer;
      throw new PromptCorvantaCompressionEnvironmentUnavailableError("Pictures can't be compressed here.");
    } finally {
      // Gives back at once what the pictures took.
      worker.terminate();
    }
  });

function answerOf(worker: Worker, picture: Blob | string): Promise<CompressionAnswer> {
  return new Promise((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<CompressionAnswer>) => resolve(data);
    worker.onerror = () => resolve("unavailable");
    worker.postMessage(picture);
  });
}
