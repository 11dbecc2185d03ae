// The references of an image task. No function changes the list that it is given.
import {
  isImageReferenceRole,
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
} from "../../../../shared/media/reference-limits.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import type {
  GatewayMarks,
  ImageInspiration,
  ImageResultInfo,
  ImageResultItem,
  ReferenceImage,
} from "../tasks/image-task.ts";

export const createPromptCorvantaReferenceImageId = (): string => `prompt-corvanta-reference-${crypto.randomUUID()}`;

/** A new reference; its name is the file's if nothing else is known. */
export function createReferenceImage(path: string, image: Partial<ReferenceImage> = {}): ReferenceImage {
  const { id = createPromptCorvantaReferenceImageId(), dataUrl = null, role = "other" } = image;
  return { id, path, name: image.name?.trim() || displayNameForPath(path).replace(UPLOAD_MARK, ""), dataUrl, role };
}

/** What the host adds to the name of a file that the page has handed it. */
const UPLOAD_MARK = /-\d{13}-[\da-f]{6}(?=(?:\.[^.]*)?$)/;

export interface AppendedReferences {
  images: ReferenceImage[];
  acceptedCount: number;
  rejectedCount: number;
}

export function appendPromptCorvantaReferenceImages(
  existing: readonly ReferenceImage[],
  toAdd: readonly ReferenceImage[],
  max = MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
): AppendedReferences {
  const accepted = toAdd.slice(0, Math.max(0, max - existing.length));
  const rejectedCount = toAdd.length - accepted.length;
  return { images: [...existing, ...accepted], acceptedCount: accepted.length, rejectedCount };
}

/** Returns the given list itself if nothing changes. */
export function setPromptCorvantaReferenceImageRole(
  images: ReferenceImage[],
  id: string,
  role: string,
): ReferenceImage[] {
  const changes = (image: ReferenceImage) => image.id === id && image.role !== role;
  if (!isImageReferenceRole(role) || !images.some(changes)) return images;
  return images.map((image) => (changes(image) ? { ...image, role } : image));
}

export const removePromptCorvantaReferenceImage = (images: readonly ReferenceImage[], id: string): ReferenceImage[] =>
  images.filter((image) => image.id !== id);

export const promptCorvantaReferenceImagePaths = (images: readonly ReferenceImage[]): string[] =>
  images.map(({ path }) => path.trim()).filter((path) => path !== "");

/** Takes paths and records, also incomplete ones, as drafts and results have stored them. */
export function normalizePromptCorvantaReferenceImages(
  value: unknown,
  max = MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
): ReferenceImage[] {
  if (!Array.isArray(value)) return [];
  return value.flatMap((entry) => storedReference(entry) ?? []).slice(0, max);
}

function storedReference(entry: unknown): ReferenceImage | undefined {
  const { id, path, name, dataUrl, role } = isRecord(entry) ? entry : { path: entry };
  if (!isNonBlank(path)) return undefined;
  return createReferenceImage(path.trim(), {
    ...(isNonBlank(id) && { id }),
    ...(isText(name) && { name }),
    ...(isText(dataUrl) && { dataUrl }),
    ...(isImageReferenceRole(role) && { role }),
  });
}

/** A result names its references by path alone, the first of them in members of its own. */
export function migratePromptCorvantaContinuationReferenceImages(
  info: Partial<ImageResultInfo> | null | undefined,
): ReferenceImage[] {
  const { referenceImagePath, referenceImageName, referenceImagePaths } = info ?? {};
  return normalizePromptCorvantaReferenceImages(
    referenceImagePaths?.length ? referenceImagePaths : [{ path: referenceImagePath, name: referenceImageName }],
  );
}

/** What a task needs to go on from an earlier result. */
export interface ContinuationDraft extends GatewayMarks {
  prompt: string;
  model?: string;
  aspectRatio: string;
  referenceImages: ReferenceImage[];
  /** The thread of the result. */
  continuationSessionId: string | null;
  inspiration: ImageInspiration | null;
}

/** Null for a picture without a prompt, or one that the studio didn't make. */
export function buildPromptCorvantaContinuationDraft(item: ImageResultItem): ContinuationDraft | null {
  const { prompt, promptCorvanta: info, sessionId } = item;
  if (!isNonBlank(prompt) || !info) return null;
  const { model, resolution, billingMode, billingVersion, aspectRatio = "1:1", inspiration } = info;
  return {
    prompt: prompt.trim(),
    ...(model && { model }),
    ...(resolution && { resolution }),
    ...(billingMode === "velmora" && { billingMode, billingVersion }),
    aspectRatio,
    referenceImages: migratePromptCorvantaContinuationReferenceImages(info),
    continuationSessionId: sessionId?.trim() || null,
    inspiration: inspiration ? { ...inspiration, recommendedModels: [...inspiration.recommendedModels] } : null,
  };
}
