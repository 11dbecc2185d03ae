import {
  type CompressedImage,
  compressPicture,
  isPromptCorvantaCompressionEnvironmentUnavailable,
} from "./compress-image.ts";

/** "unavailable" means that no picture can be compressed, "failed" that this one can't. */
export type CompressionAnswer = CompressedImage | "unavailable" | "failed";

const page = globalThis as unknown as {
  postMessage(answer: CompressionAnswer): void;
  onmessage: (event: MessageEvent<Blob | string>) => void;
};

page.onmessage = async ({ data }) => {
  try {
    page.postMessage(await compressPicture(typeof data === "string" ? blobOf(data) : data));
  } catch (error) {
    page.postMessage(isPromptCorvantaCompressionEnvironmentUnavailable(error) ? "unavailable" : "failed");
  }
};

/** The page's policy lets nobody fetch a data address. */
function blobOf(dataUrl: string): Blob {
  const content = atob(dataUrl.slice(dataUrl.indexOf(",") + 1));
  const bytes = new Uint8Array(content.length);
  for (let index = 0; index < bytes.length; index++) bytes[index] = content.charCodeAt(index);
  return new Blob([bytes]);
}
