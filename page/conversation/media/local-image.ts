import { errorReason } from "../../shell/notices.ts";

/** A remote source is shown as it is and never read through the host. */
export const isRemoteImagePreviewSource = (path: string): boolean => /^(?:https?|data|blob|corvanta-data):/i.test(path);

export async function pictureAddress(path: string): Promise<string> {
  return isRemoteImagePreviewSource(path) ? path : String(await corvantaApi.readImageDataUrl(path));
}

export async function thumbnailAddress(path: string, edge?: number): Promise<string> {
  return isRemoteImagePreviewSource(path) ? path : corvantaApi.readImageThumbnail(path, edge);
}

export async function filmAddress(path: string): Promise<string> {
  return /^https:/i.test(path) ? path : corvantaApi.prepareLocalVideoPreview(path);
}

/** Gives an image its picture: a remote one by its address, a local one as the host reads it. */
export async function hydrateLocalImageElement(image: HTMLImageElement, path: string): Promise<void> {
  if (path === "") return;
  try {
    image.src = isRemoteImagePreviewSource(path) ? path : await pictureAddress(path);
  } catch (error) {
    image.dataset.loadError = errorReason(error);
  }
}
