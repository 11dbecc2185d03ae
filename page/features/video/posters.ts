/// <reference types="vite/client" />
// The posters and preview films that ship with the page. `npm run posters` makes them from the styles' scenes.

const files = import.meta.glob<string>("../../assets/video-reelmark-*/*.{jpg,webm}", {
  eager: true,
  query: "?url",
  import: "default",
});

/** Addresses by the path that the catalog uses, which starts one folder further up. */
const posterUrls = new Map(Object.entries(files).map(([path, address]) => [path.slice("../".length), address]));

export const videoReelmarkPosterUrl = (styleKey: string): string | undefined =>
  posterUrls.get(`../assets/video-reelmark-posters/${styleKey}.jpg`);

export const videoReelmarkPreviewUrl = (path: string): string | undefined => posterUrls.get(path);
