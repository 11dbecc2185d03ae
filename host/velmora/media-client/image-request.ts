/*
 * Builds the path and body of an image generation after checking the input. One model takes a JSON
 * body with its references inline; the others take plain JSON without references and a form with
 * them. The kind of body matters to the sender, which passes a form on as it is and turns the rest
 * into JSON.
 */
import { isPromptCorvantaImage25Model } from "../../../shared/media/image-models.ts";
import {
  PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER,
  promptCorvantaImage25Pixels,
} from "../../../shared/media/image-sizes.ts";
import type { VelmoraImageInput, VelmoraReference } from "../media/media-input.ts";
import { validateVelmoraInput } from "../media/validate-input.ts";
import { checkedReferences } from "./checked-references.ts";
import { Base64Text } from "./json-body.ts";
import { invalidInput } from "./media-error.ts";

const contentFormModel = "gemini-nano-banana-2.1";

/** Such as "1024x1024". Fails for a ratio that the model can't draw. */
export function imageSize(input: VelmoraImageInput): string {
  // Must come first: the casts below only tell the compiler that ratio and tier are known keys.
  validateVelmoraInput(input, "image");
  const ratio = input.aspectRatio as keyof (typeof PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER)["4K"];
  const tier = input.resolution as keyof typeof PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER;
  const pixels = isPromptCorvantaImage25Model(input.model)
    ? promptCorvantaImage25Pixels(ratio, tier)
    : PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER[tier][ratio];
  if (!pixels) throw invalidInput();
  return `${pixels.width}x${pixels.height}`;
}

export function imageRequest(input: VelmoraImageInput): { path: string; body: object } {
  const { model, prompt, resolution } = input;
  // Also needed for the content form, which doesn't send this size, because the input is validated
  // in there.
  const size = imageSize(input);
  const references = checkedReferences(input.references, "image");
  if (model === contentFormModel) {
    return { path: `/v1beta/models/${model}:generateContent`, body: contentForm(input, references) };
  }
  const fields = { model, prompt, n: 1, size, image_size: resolution, response_format: "b64_json" };
  if (references.length === 0) return { path: "/v1/images/generations", body: fields };
  const form = new FormData();
  // Form fields are text, so n goes out as "1".
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
  for (const [index, { bytes, mimeType }] of references.entries()) {
    // The name takes its ending from the type: the first PNG becomes "reference-0.png".
    form.append("image[]", new Blob([bytes], { type: mimeType }), `reference-${index}.${mimeType.split("/")[1]}`);
  }
  return { path: "/v1/images/edits", body: form };
}

function contentForm({ prompt, aspectRatio, resolution }: VelmoraImageInput, references: VelmoraReference[]): object {
  // Base64Text only marks the place of the data; jsonBody writes the base64 when the request is
  // sent, so this object must not be serialized in another way.
  const images = references.map(({ bytes, mimeType }) => ({
    inlineData: { mimeType, data: new Base64Text(bytes) },
  }));
  return {
    contents: [{ role: "user", parts: [{ text: prompt }, ...images] }],
    generationConfig: { responseModalities: ["IMAGE", "TEXT"], imageConfig: { aspectRatio, imageSize: resolution } },
  };
}
