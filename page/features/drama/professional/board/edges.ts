import { nothing, render, svg } from "lit-html";
import type { BoardView } from "./board-view.ts";
import { NODE_SIZES, type Place } from "./layout.ts";

/**
 * The way of an arrow from an asset to a shot that refers to it: out at the asset's right side, up or down beside its column,
 * and in from above. The assets' order keeps arrows beside each other apart.
 */
export function edgePath(asset: Place, shot: Place, assetIndex: number): string {
  const lane = assetIndex % 2;
  const start = `M${asset.x + NODE_SIZES.asset.width} ${asset.y + 75}`;
  const beside = asset.x + 198 + (assetIndex % 3) * 5;
  const above = Math.max(22, shot.y - 14 - lane * 5);
  return `${start}H${beside}V${above}H${shot.x + 110 + lane * 14}V${shot.y - 3}`;
}

/** Draws an arrow from each asset to the shots that refer to it. */
export function drawEdges(layer: SVGSVGElement, { canvas: { selection }, assets, shots, nodes }: BoardView): void {
  const places = new Map(nodes.map(({ id, place }) => [id, place]));
  const indexes = new Map([...assets.keys()].map((id, index) => [id, index]));
  const edges = shots.flatMap(({ shot, references }) =>
    references.flatMap((assetId) => {
      const [from, to, index] = [places.get(assetId), places.get(shot.id), indexes.get(assetId)];
      if (!from || !to || index === undefined) return [];
      const isDimmed = selection !== undefined && selection !== assetId && selection !== shot.id;
      return { assetId, shotId: shot.id, isDimmed, path: edgePath(from, to, index), end: `${shot.id} ${index % 2}` };
    }),
  );
  // Arrows that end in one place share their head: hundreds of heads take longer to paint than all else on the board.
  const heads = new Map(
    edges.toSorted((a, b) => Number(b.isDimmed) - Number(a.isDimmed)).map((edge) => [edge.end, edge]),
  );
  render(
    svg`${arrowhead}${edges.map(
      (edge) => svg`<path
        class=${edge.isDimmed ? "dimmed" : ""}
        data-edge-asset=${edge.assetId}
        data-edge-shot=${edge.shotId}
        d=${edge.path}
        marker-end=${heads.get(edge.end) === edge ? "url(#drama-professional-reference-arrow)" : nothing}
      />`,
    )}`,
    // lit-html draws into any element, though its types name only those of HTML.
    layer as Element as HTMLElement,
  );
}

const arrowhead = svg`<defs>
  <marker
    id="drama-professional-reference-arrow"
    markerWidth="8"
    markerHeight="8"
    refX="7"
    refY="4"
    orient="auto"
    markerUnits="userSpaceOnUse"
  ><path d="M0 0L8 4L0 8Z" /></marker>
</defs>`;
