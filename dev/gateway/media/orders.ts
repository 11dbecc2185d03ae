// Reads the forms in which pictures and films are ordered. What the gateway would refuse throws.
import { loadImageLibrary } from "../../../host/core/image-library.ts";
import { memberAt } from "../../../host/velmora/media/media-failure.ts";
import {
  isImageResolution,
  isPromptCorvantaAspectRatio,
  type Pixels,
  promptCorvantaImageTargetPixels,
} from "../../../shared/media/image-sizes.ts";
import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";

/**
 * What the different forms of order come down to. The size is always in pixels, and the references
 * are already decoded.
 */
export interface Order {
  model: string;
  prompt: string;
  size: Pixels;
  references: Blob[];
}

export interface FilmOrder extends Order {
  seconds: number;
}

/**
 * A body that is neither a form nor a record counts as empty, so the checks on single fields
 * refuse it. Of a repeated form field, `Object.fromEntries` keeps only the last value.
 */
const fieldsOf = (body: unknown) => (body instanceof FormData ? Object.fromEntries(body) : isRecord(body) ? body : {});
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

export function readImageOrder(body: unknown): Order & { wantsAddress: boolean } {
  const { model, prompt, size = "auto", n = 1, response_format } = fieldsOf(body);
  // Form fields arrive as text, hence the conversion.
  if (Number(n) !== 1) throw new Error("n must be 1.");
  // Read with `getAll`, since `fieldsOf` would lose all but the last picture of the same name.
  const files = body instanceof FormData ? [...body.getAll("image[]"), ...body.getAll("image")] : [];
  return {
    model: String(model),
    prompt: checkedPrompt(prompt),
    size: sizeOf(size === "auto" ? "1024x1024" : size),
    references: files.filter((file) => file instanceof Blob),
    wantsAddress: response_format === "url",
  };
}

export function readContentOrder(model: string, body: unknown): Order {
  // Only the first entry of `contents` is read, and its first part has to hold the prompt.
  const parts = listOf(memberAt(listOf(memberAt(body, "contents"))[0], "parts"));
  const { aspectRatio, imageSize } = fieldsOf(memberAt(body, "generationConfig.imageConfig"));
  if (!isPromptCorvantaAspectRatio(aspectRatio) || !isImageResolution(imageSize))
    throw new Error("imageConfig is not valid.");
  const inline = parts.map((part) => memberAt(part, "inlineData")).filter(isRecord);
  return {
    model,
    prompt: checkedPrompt(memberAt(parts[0], "text")),
    size: promptCorvantaImageTargetPixels(aspectRatio, imageSize),
    references: inline.map(({ mimeType, data }) => blobOf(`data:${mimeType};base64,${data}`)),
  };
}

export async function readFilmOrder(body: unknown): Promise<FilmOrder> {
  const given = fieldsOf(body);
  // Fields in `metadata` win over those of the same name beside it.
  const fields = { ...given, ...fieldsOf(given.metadata) };
  // `??` leaves a 0 in place, so the check below refuses it instead of the default of 4 taking
  // over.
  const seconds = Number(fields.duration ?? fields.seconds ?? 4);
  if (!Number.isInteger(seconds) || seconds < 1 || seconds > 30) throw new Error("duration must be 1 to 30 seconds.");
  // Entries of `media` hold the address directly. Entries of `content` hold it under the member
  // that their type names, as in `{ type: "image_url", image_url: { url } }`. Entries without an
  // address are filtered out below.
  const addresses = [
    ...listOf(fields.media).map((entry) => memberAt(entry, "url")),
    ...listOf(fields.content).map((entry) => memberAt(entry, `${memberAt(entry, "type")}.url`)),
  ];
  const references = addresses.filter(isText).map(blobOf);
  // A missing ratio becomes the text “undefined”, which `frameOf` does not recognise and treats as
  // 16:9.
  const proportions = fields.ratio === "adaptive" ? await proportionsOf(references[0]) : String(fields.ratio);
  return {
    model: String(fields.model),
    prompt: checkedPrompt(fields.prompt),
    size: fields.resolution ? frameOf(String(fields.resolution), proportions) : sizeOf(fields.size ?? "720x1280"),
    seconds,
    references,
  };
}

function checkedPrompt(prompt: unknown): string {
  if (!isNonBlank(prompt)) throw new Error("prompt is required.");
  return prompt;
}

function sizeOf(text: unknown): Pixels {
  // Text that does not match gives 0 × 0, which the lower limit then refuses.
  const [width = 0, height = 0] = /^(\d+)x(\d+)$/.exec(String(text))?.slice(1).map(Number) ?? [];
  if (Math.min(width, height) < 64 || Math.max(width, height) > 8_192) throw new Error(`size ${text} is not valid.`);
  return { width, height };
}

/** Of a picture, though nothing narrower than 1:3; a film's are taken as the usual ones. */
async function proportionsOf(reference: Blob | undefined): Promise<string> {
  if (!reference?.type.startsWith("image/")) return "16:9";
  const sharp = await loadImageLibrary();
  // `autoOrient` holds the measures after the rotation noted in the picture, so a phone photo
  // taken upright counts as portrait.
  const { width, height } = (await sharp(await reference.bytes()).metadata()).autoOrient;
  // A picture of 1000 × 5000 gives 1000:3000.
  return `${Math.min(width, 3 * height)}:${Math.min(height, 3 * width)}`;
}

/** A resolution names the shorter side. */
function frameOf(resolution: string, ratio: string): Pixels {
  // An unknown resolution becomes NaN, and `sizeOf` refuses the text made from it.
  const short = resolution === "2K" ? 1_440 : Number(/^(\d{3,4})p$/i.exec(resolution)?.[1]);
  const [x = 16, y = 9] = /^([1-9]\d*):([1-9]\d*)$/.exec(ratio)?.slice(1).map(Number) ?? [];
  // Rounds to even numbers, which H.264 with yuv420p needs. 480p at 16:9 would be 853.3 wide and
  // becomes 854; 720p at 9:16 gives 720 × 1280.
  const even = (side: number) => 2 * Math.round((short * side) / Math.min(x, y) / 2);
  return sizeOf(`${even(x)}x${even(y)}`);
}

function blobOf(dataUrl: string): Blob {
  // `head` is everything up to the comma, so the rest of the address is the data. Web addresses
  // are refused, as nothing is downloaded here.
  const [head, type] = /^data:([\w/.+-]+);base64,/.exec(dataUrl) ?? [];
  if (!head) throw new Error("A reference must be a data URL.");
  return new Blob([Buffer.from(dataUrl.slice(head.length), "base64")], { type });
}
