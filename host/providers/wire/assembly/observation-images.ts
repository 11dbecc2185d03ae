import { textStart } from "../../../core/cut-text.ts";
import type { ProviderMessage } from "../provider-items.ts";

/** An image that a caller shows the model in one call, outside the history. */
export interface ObservationImage {
  dataUrl: string;
  label?: string;
}

const mostImages = 22;
const longestDataUrl = 4 * 1024 * 1024;
const longestTogether = 8 * 1024 * 1024;
const longestLabel = 1200;
const imageDataUrl = /^data:image\/(?:png|jpeg|webp|gif);base64,[A-Za-z0-9+/]+={0,2}$/;

export function imageInputsToItem(
  images: readonly ObservationImage[] = [],
  validate = true,
): ProviderMessage | undefined {
  if (images.length === 0) return undefined;
  if (validate) validateImages(images);
  return {
    type: "message",
    role: "user",
    content: images.flatMap(({ dataUrl, label = "Current observation" }) => [
      // A cut in the middle of a character would make the whole request unreadable for strict readers.
      { type: "text", text: textStart(label, longestLabel) },
      { type: "image", dataUrl, width: 0, height: 0 },
    ]),
  };
}

function validateImages(images: readonly ObservationImage[]): void {
  if (images.length > mostImages) throw new Error("Too many observation images.");
  if (images.reduce((sum, { dataUrl }) => sum + dataUrl.length, 0) > longestTogether) {
    throw new Error("Observation images exceed the total size limit.");
  }
  if (images.some(({ dataUrl }) => dataUrl.length > longestDataUrl || !imageDataUrl.test(dataUrl))) {
    throw new Error("Invalid observation image.");
  }
}
