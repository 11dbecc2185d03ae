/*
 * Lays out the board's nodes on a stage of fixed pixels and shows that stage at the current zoom.
 * Each node gets the same frame, which handles pointer, click and keys, around content that
 * depends on its kind. Dragging is left to the NodeDrag that is passed in, and choosing a node to
 * the board's select.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { assetContent } from "./asset-node.ts";
import type { BoardView } from "./board-view.ts";
import type { NodeDrag } from "./drag.ts";
import { ASSET_COLUMN, type BoardNode, SHOT_COLUMN, stageSize } from "./layout.ts";
import { shotContent } from "./shot-node.ts";
import { t } from "./texts.ts";

/** The nodes on their stage, which is scaled as a whole. */
export function boardStage(view: BoardView, drag: NodeDrag): TemplateResult {
  const { nodes, zoom } = view;
  const { width, height } = stageSize(nodes);
  const shots = new Map(view.shots.map((shot) => [shot.shot.id, shot]));

  function node(shown: BoardNode): TemplateResult {
    const { id, kind } = shown;
    if (kind === "asset") {
      // Nodes and assets must come from the same view: a node whose id is missing from the map
      // would fail at asset.name. The same holds for shots below.
      const asset = view.assets.get(id)!;
      return nodeFrame(view, drag, shown, asset.name, assetContent(view, asset));
    }
    const shot = shots.get(id)!;
    return nodeFrame(view, drag, shown, t("shot", { number: Number(shot.number) }), shotContent(view, shot));
  }

  // CSS scale does not change the room an element takes up, so the outer box is given the scaled
  // size for scrolling. A stage of 1060 by 370 at zoom 0.5 takes 530 by 185.
  return html`<div class="drama-canvas-extent" style="width:${width * zoom}px;height:${height * zoom}px">
    <div class="drama-canvas-stage" style="width:${width}px;height:${height}px;scale:${zoom}">
      <svg class="drama-canvas-edges" width=${width} height=${height} aria-hidden="true"></svg>
      <span class="drama-canvas-label" style="left:${ASSET_COLUMN}px">${t("assets")}</span>
      <span class="drama-canvas-label" style="left:${SHOT_COLUMN}px">${t("shots")}</span>
      ${repeat(nodes, ({ id }) => id, node)}
    </div>
  </div>`;
}

function nodeFrame(
  { canvas }: BoardView,
  drag: NodeDrag,
  node: BoardNode,
  label: string,
  content: TemplateResult,
): TemplateResult {
  const { id, kind, place } = node;
  const isShot = kind === "shot";
  const isWorking = isShot && canvas.rooms.authoring.isWorking(id);
  const marks = `${canvas.selection === id ? "selected" : ""} ${isWorking ? "is-processing" : ""}`;

  function click({ target }: MouseEvent): void {
    const isControl = (target as Element).closest("button, input, select, textarea");
    // The browser sends a click after the pointer is released, so without hasMoved a drag would
    // end by selecting the node. Buttons and fields inside it keep their clicks to themselves.
    if (!isControl && !drag.hasMoved()) canvas.rooms.board.select(id);
  }
  function pressKey(event: KeyboardEvent): void {
    // Keys typed in a field or button inside the node bubble up to here and must not select or
    // move it. Enter may also just confirm the text of an input method.
    if (event.target !== event.currentTarget || event.isComposing) return;
    const isChosen = event.key === "Enter" || event.key === " ";
    if (isChosen) canvas.rooms.board.select(id);
    // moveByKey is asked only about other keys. Preventing the default keeps Space and a key that
    // moved the node from scrolling as well.
    if (isChosen || drag.moveByKey(event, node)) event.preventDefault();
  }

  return html`<article
    class="drama-pro-node drama-pro-${kind} ${marks}"
    data-professional-asset=${isShot ? nothing : id}
    data-professional-shot=${isShot ? id : nothing}
    style="left:${place.x}px;top:${place.y}px"
    tabindex="0"
    aria-label=${label}
    aria-busy=${isShot ? isWorking : nothing}
    @pointerdown=${(event: PointerEvent) => drag.begin(event, node)}
    @click=${click}
    @keydown=${pressKey}
  >
    ${content}
  </article>`;
}
