// Where the cards of the feed lie. Lengths are in pixels, from the top left corner of the feed.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";

/** Between columns and between rows. */
export const PROMPT_CORVANTA_EXPLORE_GAP = 16;
/** Of the band of text under each picture. */
export const PROMPT_CORVANTA_EXPLORE_COPY_HEIGHT = 96;
const NARROWEST_CARD = 240;

/** Width divided by height, by the slug of the case. */
export type MediaRatios = Readonly<Record<string, number>>;

export interface MasonryPlacement {
  slug: string;
  /** Among the laid out cases. */
  index: number;
  column: number;
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The card that the scroll position is tied to, and how far below its top that position is. */
export interface MasonryAnchor {
  slug: string;
  offset: number;
}

type Pictured = Pick<PromptLibraryCase, "slug" | "mediaType">;

export function layoutPromptCorvantaMasonry(
  items: readonly Pictured[],
  options: { containerWidth: number; columnCount?: number; gap: number; copyHeight: number; ratios: MediaRatios },
): { placements: MasonryPlacement[]; height: number; columnCount: number } {
  const containerWidth = Math.max(0, options.containerWidth);
  const gap = Math.max(0, options.gap);
  const copyHeight = Math.max(0, options.copyHeight);
  const wanted = options.columnCount ?? promptCorvantaMasonryColumnCount(containerWidth, gap);
  const columnCount = Math.max(1, Math.floor(wanted));
  const width = Math.max(0, (containerWidth - gap * (columnCount - 1)) / columnCount);
  const heights = new Array<number>(columnCount).fill(0);
  const placements = items.map((item, index): MasonryPlacement => {
    const column = shortestColumnIndex(heights);
    const top = heights[column]!;
    const height = width / promptCorvantaMasonryMediaRatio(item, options.ratios) + copyHeight;
    heights[column] = top + height + gap;
    return { slug: item.slug, index, column, left: column * (width + gap), top, width, height };
  });
  return { placements, height: items.length ? Math.max(...heights) - gap : 0, columnCount };
}

const promptCorvantaMasonryColumnCount = (width: number, gap: number) => (width + gap) / (NARROWEST_CARD + gap);

/** The leftmost of several. */
const shortestColumnIndex = (heights: readonly number[]) => heights.indexOf(Math.min(...heights));

export function promptCorvantaMasonryMediaRatio({ slug, mediaType }: Pictured, ratios: MediaRatios): number {
  return ratios[slug] ?? (mediaType === "video" ? 16 / 9 : 4 / 5);
}

export function capturePromptCorvantaMasonryAnchor(
  placements: readonly MasonryPlacement[],
  scrollTop: number,
): MasonryAnchor | null {
  const position = Math.max(0, scrollTop);
  const below = placements.filter(({ top, height }) => top + height > position);
  const nearest = (below.length ? below : placements).reduce<MasonryPlacement | null>((best, placement) => {
    const nearer = best ? Math.abs(placement.top - position) - Math.abs(best.top - position) : -1;
    return nearer < 0 || (nearer === 0 && placement.index < best!.index) ? placement : best;
  }, null);
  return nearest && { slug: nearest.slug, offset: position - nearest.top };
}

/** Returns null if the card is gone: the feed then stays where it is. */
export function restorePromptCorvantaMasonryAnchor(
  placements: readonly MasonryPlacement[],
  anchor: MasonryAnchor,
): number | null {
  const placement = placements.find(({ slug }) => slug === anchor.slug);
  return placement ? placement.top + anchor.offset : null;
}

/** The cards to keep in the page. */
export function promptCorvantaMasonryWindow(
  placements: readonly MasonryPlacement[],
  scrollTop: number,
  viewportHeight: number,
  overscanViewports = 2.5,
): MasonryPlacement[] {
  const height = Math.max(0, viewportHeight);
  const overscan = height * Math.max(0, overscanViewports);
  const start = Math.max(0, scrollTop - overscan);
  const end = Math.max(0, scrollTop) + height + overscan;
  return placements.filter(({ top, height }) => top + height >= start && top <= end);
}
