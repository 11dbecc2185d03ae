/**
 * Decides whether a frame shows anything, in one pass over its raw pixels. It needs enough opaque
 * pixels and a visible difference among them, and stops as soon as it has both.
 */
const OPAQUE_FROM = 16;
const VISIBLE_DIFFERENCE = 8;

/** Returns false for a blank frame: one that is nearly all transparent, or one flat colour. */
export function analyzeVideoCorvantaPixels(
  pixels: Uint8Array,
  width: number,
  height: number,
  channels: number,
): boolean {
  // A buffer that doesn't match its dimensions counts as blank instead of throwing.
  if (!(width >= 1 && height >= 1 && channels >= 3) || pixels.length !== width * height * channels) return false;
  const differs = (one: number, other: number) => Math.abs(pixels[one]! - pixels[other]!) >= VISIBLE_DIFFERENCE;
  // One percent of the pixels, but at least one: 300 pixels need 3, and 50 need 1.
  let opaqueNeeded = Math.max(1, Math.floor(width * height * 0.01));
  let first = -1;
  let isVaried = false;
  for (let at = 0; at < pixels.length; at += channels) {
    if (channels > 3 && pixels[at + 3]! < OPAQUE_FROM) continue;
    if (first < 0) first = at;
    // Colours are compared with the first opaque pixel, not with the neighbour, so a slow gradient
    // counts as varied once it has moved 8 steps in one channel.
    isVaried ||= differs(at, first) || differs(at + 1, first + 1) || differs(at + 2, first + 2);
    if (--opaqueNeeded <= 0 && isVaried) return true;
  }
  return false;
}
