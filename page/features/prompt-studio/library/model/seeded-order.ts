// The recommended order: shuffled, but the same for the same seed.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { LibraryMedia } from "./filters.ts";

/**
 * Mixed into the seed so that one seed shuffles images and videos differently.
 */
const IMAGE_FEED = 0x13579bdf;
const VIDEO_FEED = 0x2468ace0;

/** Returns a generator of numbers from 0 up to 1 (Mulberry32). */
export function promptCorvantaSeededRandom(seed: number): () => number {
  let state = normalizedPromptCorvantaSeed(seed);
  return () => {
    // Wraps the sum at 2 ** 32, so the state stays an unsigned 32-bit number.
    state = (state + 0x6d2b79f5) >>> 0;
    let value = Math.imul(state ^ (state >>> 15), state | 1);
    value ^= value + Math.imul(value ^ (value >>> 7), value | 61);
    return ((value ^ (value >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Whatever isn't a finite number counts as 0. */
export function normalizedPromptCorvantaSeed(seed: unknown): number {
  // Fractions are cut and negatives wrap: 7.9 becomes 7 and -1 becomes 4294967295. The feeds rely
  // on this, as their XOR can give a negative number.
  return typeof seed === "number" && Number.isFinite(seed) ? Math.floor(seed) >>> 0 : 0;
}

export function seededShufflePromptCorvantaCases<Item>(items: readonly Item[], seed: number): Item[] {
  const shuffled = [...items];
  const random = promptCorvantaSeededRandom(seed);
  // Fisher-Yates: each place, from the last down, trades with a drawn one at or before it. The
  // result depends on the order of the items as well as on the seed.
  for (let last = shuffled.length - 1; last > 0; last--) {
    const drawn = Math.floor(random() * (last + 1));
    [shuffled[last], shuffled[drawn]] = [shuffled[drawn]!, shuffled[last]!];
  }
  return shuffled;
}

/** A video before every `imageRun` images, each medium in its own order. */
export function interleavePromptCorvantaRecentVideos(
  items: readonly PromptLibraryCase[],
  imageRun = 3,
): PromptLibraryCase[] {
  const images = items.filter(({ mediaType }) => mediaType === "image");
  const videos = items.filter(({ mediaType }) => mediaType === "video");
  const run = Math.max(1, Math.floor(imageRun));
  const feed: PromptLibraryCase[] = [];
  let image = 0;
  // Runs until both media are used up, so the rest of the longer one closes the feed. Two videos
  // and seven images in runs of 3 give V I I I V I I I I.
  for (let turn = 0; turn < videos.length || image < images.length; turn++) {
    if (turn < videos.length) feed.push(videos[turn]!);
    for (const end = Math.min(image + run, images.length); image < end; image++) feed.push(images[image]!);
  }
  return feed;
}

export function buildSeededPromptCorvantaFeed(
  items: readonly PromptLibraryCase[],
  media: LibraryMedia,
  seed: number,
): PromptLibraryCase[] {
  // With a single medium the items aren't filtered here, so the caller must pass only cases of
  // that medium.
  if (media === "image") return seededShufflePromptCorvantaCases(items, seed ^ IMAGE_FEED);
  if (media === "video") return seededShufflePromptCorvantaCases(items, seed ^ VIDEO_FEED);
  const ofMedia = (wanted: string) => items.filter(({ mediaType }) => mediaType === wanted);
  return interleavePromptCorvantaRecentVideos([
    ...seededShufflePromptCorvantaCases(ofMedia("image"), seed ^ IMAGE_FEED),
    ...seededShufflePromptCorvantaCases(ofMedia("video"), seed ^ VIDEO_FEED),
  ]);
}
