// What a stored project may hold. The order of the checks decides which refusal a user hears.
import type {
  ImageToUiAssetEvidence,
  ImageToUiDocument,
  ImageToUiGeneration,
  ImageToUiRevision,
} from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_LIMITS, IMAGE_TO_UI_TEXT_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import { isImageToUiStack } from "../../../../shared/image-to-ui/stacks.ts";
import { isNonBlank, isOneOf, isRecord, isSafeInteger, isText, isTimestamp } from "../../../../shared/rules.ts";
import { ImageToUiError } from "../failure.ts";
import { isImageToUiId, parseAssetPath } from "../ids.ts";
import { isNextRevision } from "./revision-graph.ts";

const mostInputs = 5;
const mostAssets = 5;
const mostAssetBytes = 1024 * 1024;

const isSource = isOneOf(["import", "manual", "generation"]);
const isInputMode = isOneOf(["image", "video", "text"]);
const isProvider = isOneOf(["vertex", "velmora"]);
const isMethod = isOneOf(["image_generation", "reference_crop"]);
export const isAssetRole = isOneOf<ImageToUiAssetEvidence["role"]>([
  "hero",
  "illustration",
  "photo",
  "logo",
  "decoration",
]);

/**
 * Counts UTF-8 bytes, not characters: "é" takes two.
 */
export const isWithin = (text: unknown, bytes: number): text is string =>
  isText(text) && Buffer.byteLength(text) <= bytes;

/**
 * Returns the text unchanged. A doctype or an html tag anywhere in it is enough, so "<p>Hi</p>" is
 * refused. A long text without either is called invalid, not too large, because the size comes
 * second.
 */
export function validateHtml(html: unknown): string {
  if (!isNonBlank(html) || !/<!doctype\s+html|<html[\s>]/i.test(html)) {
    throw new ImageToUiError("invalid_request", "HTML must be a non-empty HTML document");
  }
  if (!isWithin(html, IMAGE_TO_UI_LIMITS.htmlBytes)) {
    throw new ImageToUiError("limit_exceeded", "HTML exceeds the size limit");
  }
  return html;
}

/**
 * Blanks at the ends are refused, not cut off: " Shop" is no title, so a caller has to trim first.
 */
export const isTitle = (title: unknown): title is string =>
  isNonBlank(title) && title === title.trim() && isWithin(title, IMAGE_TO_UI_TEXT_LIMITS.title);

/**
 * Throws at the first rule that is broken. What it returns is the object it was given, not a copy.
 */
export function validateImageToUiGeneration(value: unknown): ImageToUiGeneration {
  const require = (isValid: boolean, message: string) => {
    if (!isValid) throw new ImageToUiError("invalid_request", message);
  };
  // Anything but a record becomes an empty one, whose missing stack then fails the first check
  // with the usual message.
  const generation = isRecord(value) ? value : {};
  const { stack, inputMode, prompt, inputIds, provider, model, variant, variantGroup, assets } = generation;
  // Has to come first: the next lines read the length of inputIds and look up inputMode, which is
  // only sound once both are known to be valid.
  require(isImageToUiStack(stack) &&
    isInputMode(inputMode) &&
    isWithin(prompt, IMAGE_TO_UI_TEXT_LIMITS.prompt) &&
    isIdList(inputIds), "Invalid generation source");
  const { length } = inputIds as string[];
  // Text needs a prompt that isn't blank and no inputs, a video exactly one input, and images one
  // to five.
  const suitsMode = { text: length === 0 && isNonBlank(prompt), image: length > 0, video: length === 1 };
  require(suitsMode[inputMode as keyof typeof suitsMode], "Input mode does not match media");
  require(provider === undefined || isProvider(provider), "Invalid provider");
  require(model === undefined || isModelName(model), "Invalid model");
  const isInGroup = isImageToUiId(variantGroup);
  // A variant needs a group, but a group may stand without a variant. So "A" with no group is
  // refused, and so is "C" in any group.
  require(variant === undefined
    ? variantGroup === undefined || isInGroup
    : (variant === "A" || variant === "B") && isInGroup, "Invalid variant");
  require(assets === undefined ||
    (Array.isArray(assets) && assets.length <= mostAssets && assets.every(isAssetEvidence)), "Invalid asset evidence");
  return value as ImageToUiGeneration;
}

/**
 * One to 128 letters, digits, underscores, dots or hyphens. A slash or a blank is refused.
 */
export const isModelName = (model: unknown): model is string => isText(model) && /^[\w.-]{1,128}$/.test(model);

/**
 * The set drops duplicates: two equal IDs leave a set of size 1 beside a length of 2, and the list
 * is refused.
 */
const isIdList = (ids: unknown): ids is string[] =>
  Array.isArray(ids) && ids.length <= mostInputs && ids.every(isImageToUiId) && new Set(ids).size === ids.length;

/**
 * The path leads, and the other members have to agree with it: for a path with the extension "png"
 * the type must be "image/png" and the ID the one in the path. Sizes go from 1 byte to 1 MiB, both
 * included.
 */
export function isAssetEvidence(value: unknown): value is ImageToUiAssetEvidence {
  if (!isRecord(value)) return false;
  const { assetId, role, mimeType, relativePath, sha256, sizeBytes, method, referenceUsed } = value;
  const place = parseAssetPath(relativePath);
  return (
    place !== null &&
    place.assetId === assetId &&
    mimeType === `image/${place.extension}` &&
    isAssetRole(role) &&
    isText(sha256) &&
    /^[0-9a-f]{64}$/.test(sha256) &&
    isSafeInteger(sizeBytes) &&
    sizeBytes >= 1 &&
    sizeBytes <= mostAssetBytes &&
    isMethod(method) &&
    typeof referenceUsed === "boolean"
  );
}

/** Returns the stored document with its known members only. */
export function validateDocument(value: unknown): ImageToUiDocument {
  const { schemaVersion, id, title, updatedAt, revisionCount, revisions } = isRecord(value) ? value : {};
  // The stored count must match the list, so a document that lost or gained a revision without its
  // count is refused.
  if (
    schemaVersion !== 1 ||
    !isImageToUiId(id) ||
    !isTitle(title) ||
    !isTimestamp(updatedAt) ||
    !Array.isArray(revisions) ||
    revisions.length < 1 ||
    revisions.length > IMAGE_TO_UI_LIMITS.revisions ||
    revisionCount !== revisions.length
  ) {
    throw new ImageToUiError("storage_error", "Invalid persisted document");
  }
  // Each revision is checked alone before the graph is, so that the graph check gets only
  // well-formed ones.
  const checked = revisions.map(validateRevision);
  // A revision is judged against those before it in the list, the first against none. The order of
  // the list is therefore part of what is checked.
  checked.forEach((revision, index) => {
    if (isNextRevision(checked.slice(0, index), revision)) return;
    throw new ImageToUiError("storage_error", "Invalid revision graph");
  });
  return { schemaVersion, id, title, updatedAt, revisionCount: checked.length, revisions: checked };
}

/**
 * Builds a new object from the known members. Refusals of the page or the generation keep the
 * codes of their own checks, such as "limit_exceeded" for a page that is too large.
 */
function validateRevision(value: unknown): ImageToUiRevision {
  const { id, parentId, createdAt, source, html, generation } = isRecord(value) ? value : {};
  const isIdentified = isImageToUiId(id) && (parentId === null || isImageToUiId(parentId));
  if (!isIdentified || !isTimestamp(createdAt) || !isSource(source)) {
    throw new ImageToUiError("storage_error", "Invalid persisted revision");
  }
  validateHtml(html);
  // Other sources may carry generation data too, and it is then checked just the same; only for
  // "generation" is it required.
  if (generation !== undefined) validateImageToUiGeneration(generation);
  else if (source === "generation") throw new ImageToUiError("storage_error", "Generation metadata missing");
  // Without generation data the member is left out altogether instead of being present as
  // undefined.
  return {
    id,
    parentId,
    createdAt,
    source,
    html,
    ...(generation !== undefined && { generation }),
  } as ImageToUiRevision;
}
