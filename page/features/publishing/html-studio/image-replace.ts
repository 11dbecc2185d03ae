/*
 * Replaces the selected picture of the page with a file. The file's type is checked first, then
 * the file is searched for damage and read as a data URL, which goes to the editing code; a
 * failure on the way ends as a message in the studio.
 */
import { errorReason } from "../../../../shared/text/error-message.ts";
import { damageIn } from "../../../controls/damaged-picture.ts";
import { replacePicture } from "./editing.ts";
import type { Studio } from "./studio.ts";

const HTML_STUDIO_IMAGE_MIME_BY_EXTENSION = new Map([
  ["png", "image/png"],
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["webp", "image/webp"],
  ["gif", "image/gif"],
  ["bmp", "image/bmp"],
]);
const HTML_STUDIO_IMAGE_MIME_TYPES = new Set(HTML_STUDIO_IMAGE_MIME_BY_EXTENSION.values());

/**
 * File extensions and types in one list with commas, the form that a file input's "accept" takes.
 */
export const acceptedPictures = [
  ...[...HTML_STUDIO_IMAGE_MIME_BY_EXTENSION.keys()].map((extension) => `.${extension}`),
  ...HTML_STUDIO_IMAGE_MIME_TYPES,
].join();

const unreadable = "Unable to read the selected image.";

export async function replaceSelectedImage(studio: Studio, file: File): Promise<void> {
  // Taken before the first wait, so a later selection can't redirect the new picture.
  const { editing, page, selectedImageId: imageId } = studio;
  if (!editing || !imageId) return;
  if (!isHtmlStudioImageFile(file)) return studio.say("notPicture");
  try {
    const damage = await damageIn([file]);
    // Thrown so that the catch below reports it like a failed read.
    if (damage) throw new Error(damage);
    const dataUrl = normalizeHtmlStudioImageDataUrl(file, await readImageFile(file));
    // Another page may be there by now.
    if (page !== studio.page) return;
    replacePicture(studio, imageId, dataUrl);
    studio.contextPoint = null;
    studio.say();
  } catch (error) {
    studio.say("pictureFailed", errorReason(error));
  }
}

/** The name counts only for a file whose type isn't reported. */
function typeOf({ name, type }: File): string {
  // "Photo.JPG" gives "jpg", which counts as image/jpeg if the type is empty.
  const extension = name.trim().split(".").pop()!.toLowerCase();
  return type.trim().toLowerCase() || (HTML_STUDIO_IMAGE_MIME_BY_EXTENSION.get(extension) ?? "");
}

const isHtmlStudioImageFile = (file: File) => HTML_STUDIO_IMAGE_MIME_TYPES.has(typeOf(file));

function normalizeHtmlStudioImageDataUrl(file: File, dataUrl: string): string {
  if (!isHtmlStudioImageFile(file)) throw new Error("Unsupported image type.");
  const header = /^data:[^,]*;base64,/i;
  if (!header.test(dataUrl)) throw new Error(unreadable);
  // For a file without a type, the reader writes a general one into the header, so the type found
  // by the extension takes its place.
  return dataUrl.replace(header, `data:${typeOf(file)};base64,`);
}

function readImageFile(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // This event follows success and failure alike; after a failure the result is null, which
    // rejects.
    reader.onloadend = () =>
      typeof reader.result === "string" ? resolve(reader.result) : reject(new Error(unreadable));
    reader.readAsDataURL(file);
  });
}
