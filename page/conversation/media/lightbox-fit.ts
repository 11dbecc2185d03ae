/** At zoom 1 an image is reduced to its stage, never enlarged. Returns false while either of them has no size. */
export function applyLightboxImageFit(stage: HTMLElement, image: HTMLImageElement, zoom: number): boolean {
  const { naturalWidth, naturalHeight } = image;
  const { width, height } = stage.getBoundingClientRect();
  if (!naturalWidth || !naturalHeight || !width || !height) return false;
  const scale = Math.min(width / naturalWidth, height / naturalHeight, 1) * zoom;
  image.style.width = `${Math.max(1, Math.floor(naturalWidth * scale))}px`;
  image.style.height = `${Math.max(1, Math.floor(naturalHeight * scale))}px`;
  stage.dataset.zoomed = String(zoom > 1);
  return true;
}
