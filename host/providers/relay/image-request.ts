// What the relay takes as a request for an image. Its texts reach the user unchanged.
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../shared/media/image-feedback.ts";
import {
  PROMPT_CORVANTA_IMAGE_REQUEST_MAX_BYTES,
  PROMPT_CORVANTA_REFERENCE_MAX_BYTES,
} from "../../../shared/media/reference-limits.ts";

/** Everything but these two members goes to the relay as it is. */
export interface RelayImageRequest {
  model?: string;
  /** Base64. */
  referenceImages?: readonly { data: string }[];
}

/** Why the relay would refuse the request, or null. */
export function promptCorvantaImageRequestError(request: RelayImageRequest): string | null {
  const { referenceTooLarge, requestTooLarge } = PROMPT_CORVANTA_IMAGE_FEEDBACK;
  const references = request.referenceImages ?? [];
  if (references.some(({ data }) => decodedBytes(data) >= PROMPT_CORVANTA_REFERENCE_MAX_BYTES)) {
    return referenceTooLarge;
  }
  const size = Buffer.byteLength(JSON.stringify(request));
  return size > PROMPT_CORVANTA_IMAGE_REQUEST_MAX_BYTES ? requestTooLarge : null;
}

/** The name under which the relay knows a model of the image studio. */
export function promptCorvantaSubmittedImageModel(model: string): string {
  return model === "gemini-3.1-flash-image" ? "gemini-nano-banana-2.1" : model;
}

function decodedBytes(base64: string): number {
  const padding = /={0,2}$/.exec(base64)?.[0].length ?? 0;
  return Math.floor((base64.length * 3) / 4) - padding;
}
