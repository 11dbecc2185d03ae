import type sharp from "sharp";

/** The image library. It is large and most starts need no images, so it loads with the first one. */
export async function loadSharp(): Promise<typeof sharp> {
  return (await import("sharp")).default;
}
