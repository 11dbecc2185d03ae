// What the relay takes as a request for an image. Its texts reach the user as they stand.

/** Everything but these two members goes to the relay as it is. */
export interface RelayImageRequest {
  model?: string;
  /** Base64. */
  referenceImages?: readonly { data: string }[];
}

/** A reference image has to be smaller than this. */
export const PROMPT_CORVANTA_REFERENCE_MAX_BYTES = 3 * 1024 * 1024;
export const PROMPT_CORVANTA_IMAGE_REQUEST_MAX_BYTES = 32 * 1024 * 1024;

const referenceTooLarge = "参考图片过大，请使用小于 3 MiB 的图片后重试。";
const requestTooLarge = "参考图片总大小超出限制，请减少参考图片后重试。";

/** Why the relay would refuse the request, or null. */
export function promptCorvantaImageRequestError(request: RelayImageRequest): string | null {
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

export function isPromptCorvantaImage25Model(model: string): boolean {
  return model === "gpt-image-2.5-flare" || model === "gpt-image-2.5-sunburst";
}

function decodedBytes(base64: string): number {
  const padding = /={0,2}$/.exec(base64)?.[0].length ?? 0;
  return Math.floor((base64.length * 3) / 4) - padding;
}
