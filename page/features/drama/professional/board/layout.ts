import type { DramaEpisode, DramaEpisodeCanvasLayout } from "../../../../../shared/drama/project-records.ts";

export interface Place {
  x: number;
  y: number;
}

export interface BoardNode {
  /** Of an asset revision or a shot. */
  id: string;
  kind: "asset" | "shot";
  place: Place;
}

/** In pixels of the stage, as all places are. */
export const NODE_SIZES = { asset: { width: 180, height: 164 }, shot: { width: 240, height: 276 } } as const;

export const ASSET_COLUMN = 24;
export const SHOT_COLUMN = 248;
/** Below the labels of the columns. */
const TOP = 34;
const SHOTS_PER_ROW = 3;

/** Where a node lies until the user moves it. */
function defaultPlace(kind: BoardNode["kind"], index: number): Place {
  if (kind === "asset") return { x: ASSET_COLUMN, y: TOP + 180 * index };
  return { x: SHOT_COLUMN + 264 * (index % SHOTS_PER_ROW), y: TOP + 300 * Math.floor(index / SHOTS_PER_ROW) };
}

export function boardNodes(
  episode: Readonly<Pick<DramaEpisode, "shotIds" | "canvas">>,
  assets: readonly { id: string }[],
): BoardNode[] {
  const positions = episode.canvas?.positions ?? {};
  // An id may be the name of something that every object has.
  const placeOf = (id: string) => (Object.hasOwn(positions, id) ? positions[id] : undefined);
  const node = (kind: BoardNode["kind"]) => (id: string, index: number) => ({
    id,
    kind,
    place: placeOf(id) ?? defaultPlace(kind, index),
  });
  return [...assets.map(({ id }) => id).map(node("asset")), ...episode.shotIds.map(node("shot"))];
}

/** The layout of an episode, made when it is first written to. */
export const editableLayout = (episode: DramaEpisode): DramaEpisodeCanvasLayout =>
  (episode.canvas ??= { positions: {}, viewport: { x: 0, y: 0, zoom: 1 } });

export function stageSize(nodes: readonly BoardNode[]): { width: number; height: number } {
  const right = nodes.map(({ kind, place }) => place.x + NODE_SIZES[kind].width + 28);
  const bottom = nodes.map(({ kind, place }) => place.y + NODE_SIZES[kind].height + 28);
  return { width: Math.max(1060, ...right), height: Math.max(370, ...bottom) };
}

/** A node never lies under the labels or beyond the edge. */
export const keptOnStage = ({ x, y }: Place): Place => ({ x: Math.max(8, x), y: Math.max(TOP, y) });
