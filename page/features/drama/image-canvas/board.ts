/*
 * Shows the draft's nodes as cards on a scaled stage inside a scrolling viewport, or a start panel
 * while there are none. Positions, zoom and scroll are kept in the draft: gestures write them
 * there and draw() reads them back. Moving a card ends in canvas.changed(), while zooming and
 * scrolling go through draft.look(), which doesn't mark the draft as unsaved.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import { dramaAction } from "../look/action.ts";
import { boardStart } from "../look/canvas.ts";
import { bindViewport } from "../professional/board/viewport.ts";
import { fittingZoom, zoomedBy, zoomStep } from "../professional/board/zoom.ts";
import { dragNode, placeAfterKey } from "./drag.ts";
import type { ImageCanvas } from "./image-canvas.ts";
import { newImageNode, templateNodes } from "./new-node.ts";
import { imageNodeCard } from "./node-card.ts";
import { t } from "./texts.ts";

/** As far as a card may reach from its corner; only the finished pictures know their height. */
const CARD = { width: 348, height: 770 };

/** The nodes on their stage, which scrolls and zooms. */
export class Board {
  readonly element: HTMLElement;
  readonly #canvas: ImageCanvas;
  readonly #viewport: HTMLElement;
  readonly #zoomBar: HTMLElement;
  readonly #closing = new AbortController();

  constructor(canvas: ImageCanvas) {
    this.#canvas = canvas;
    this.element = Object.assign(document.createElement("section"), { className: "drama-pro-board" });
    this.element.style.flex = "1";
    // Rendered once. draw() renders into the two inner divs, so the viewport, its listeners and
    // its scroll position outlast a redraw.
    render(
      html`<div class="drama-canvas-viewport" tabindex="0" aria-label=${t("title")}></div>
        <div class="drama-canvas-zoom"></div>`,
      this.element,
    );
    this.#viewport = this.element.querySelector(".drama-canvas-viewport")!;
    this.#zoomBar = this.element.querySelector(".drama-canvas-zoom")!;
    const ports = {
      zoomBy: (factor: number, at: { x: number; y: number }) => this.#zoomTo(zoomedBy(this.#zoom, factor), at),
      fit: () => this.#fit(),
    };
    bindViewport(this.#viewport, ports, this.#closing.signal);
    this.#viewport.addEventListener("scroll", () => this.#rememberView(), { signal: this.#closing.signal });
  }

  get #zoom(): number {
    return this.#canvas.draft.viewport.zoom;
  }

  draw(): void {
    const { nodes } = this.#canvas.draft;
    const isEmpty = nodes.length === 0;
    render(isEmpty ? this.#start() : this.#stage(nodes), this.#viewport);
    this.#zoomBar.hidden = isEmpty;
    render(this.#zoomTools(), this.#zoomBar);
  }

  /** Once the board is in the page. */
  restoreView(): void {
    // An element without a layout has nothing to scroll, so an earlier call would be lost.
    const { x, y } = this.#canvas.draft.viewport;
    this.#viewport.scrollTo(x, y);
  }

  dispose(): void {
    this.#closing.abort();
  }

  #start(): TemplateResult {
    const { draft, options } = this.#canvas;
    const create = () => {
      const settings = { ratio: draft.project.ratio, preferredModel: options.billing.preferredModel() };
      draft.add(...templateNodes().map((node) => newImageNode(node, settings)));
      this.#canvas.changed();
    };
    return html`<div class="drama-canvas-extent">
      <div class="drama-canvas-stage is-empty">
        <div class="drama-pro-start drama-canvas-empty">
          ${boardStart({
            icon: "photo-plus",
            title: t("startTitle"),
            text: t("startText"),
            action: { label: t("startAction"), run: create },
          })}
        </div>
      </div>
    </div>`;
  }

  #stage(nodes: readonly DramaCanvasNode[]): TemplateResult {
    // The stage reaches to the farthest card: with cards at x 28, 376 and 724 it is 724 + 348 =
    // 1072 wide. CSS scaling doesn't change the room an element takes, so the extent around it
    // gets the scaled size, 536px at zoom 0.5, to scroll over. Needs at least one node, as
    // Math.max of nothing is -Infinity.
    const width = Math.max(...nodes.map(({ x }) => x + CARD.width));
    const height = Math.max(...nodes.map(({ y }) => y + CARD.height));
    const zoom = this.#zoom;
    return html`<div class="drama-canvas-extent" style="width:${width * zoom}px;height:${height * zoom}px">
      <div class="drama-canvas-stage" style="width:${width}px;height:${height}px;scale:${zoom}">
        ${repeat(
          nodes,
          ({ id }) => id,
          (node) => this.#card(node),
        )}
      </div>
    </div>`;
  }

  #card(node: DramaCanvasNode): TemplateResult {
    return html`<article
      class="drama-pro-node drama-image-node"
      data-drama-canvas-node=${node.id}
      tabindex="0"
      aria-label=${node.title || nothing}
      style="left:${node.x}px;top:${node.y}px"
      @pointerdown=${(event: PointerEvent) => this.#drag(event, node.id)}
      @keydown=${(event: KeyboardEvent) => this.#moveByKey(event, node.id)}
    >
      ${imageNodeCard(this.#canvas, node)}
    </article>`;
  }

  #drag(event: PointerEvent, id: string): void {
    const { draft } = this.#canvas;
    // Read now, because currentTarget is null once the event has been dispatched, and move() runs
    // later.
    const card = event.currentTarget as HTMLElement;
    const start = draft.node(id);
    if (!start) return;
    dragNode(event, {
      ...{ start, zoom: this.#zoom },
      // Styles the card directly instead of redrawing the board for each pointer move; changed()
      // follows once, at the end.
      move(place) {
        draft.edit(id, place);
        Object.assign(card.style, { left: `${place.x}px`, top: `${place.y}px` });
      },
      end: () => this.#canvas.changed(),
    });
  }

  #moveByKey(event: KeyboardEvent, id: string): void {
    const node = this.#canvas.draft.node(id);
    // Keys pressed in a field of the card bubble up to here too, but then the target isn't the
    // card and they keep their own use. Shift+ArrowLeft from x 28 gives -12, which placeAfterKey
    // raises to 8.
    const place = node && event.target === event.currentTarget && placeAfterKey(event, node);
    if (!place) return;
    event.preventDefault();
    this.#canvas.draft.edit(id, place);
    this.#canvas.changed();
  }

  #zoomTools(): TemplateResult {
    const zoom = this.#zoom;
    const step = (direction: 1 | -1) => () => this.#zoomTo(zoomStep(zoom, direction));
    return html`${dramaAction({ label: t("zoomOut"), icon: "minus", iconOnly: true, run: step(-1) })}
      <output>${Math.round(100 * zoom)}%</output>
      ${dramaAction({ label: t("zoomIn"), icon: "plus", iconOnly: true, run: step(1) })}
      ${dramaAction({ label: t("fit"), icon: "arrows-maximize", iconOnly: true, run: () => this.#fit() })}`;
  }

  /**
   * Keeps the point under "at" in its place. From zoom 1 to 2 with scrollLeft 100 and at.x 200,
   * that point moves from 300 to 600, so the scroll becomes 400. The ratio and the old scroll are
   * read before look() and draw() change them; scrolling comes last, since the browser limits it
   * to the extent as drawn.
   */
  #zoomTo(zoom: number, at = { x: this.#viewport.clientWidth / 2, y: this.#viewport.clientHeight / 2 }): void {
    const ratio = zoom / this.#zoom;
    const { scrollLeft, scrollTop } = this.#viewport;
    this.#canvas.draft.look({ ...this.#canvas.draft.viewport, zoom });
    this.draw();
    this.#viewport.scrollTo((scrollLeft + at.x) * ratio - at.x, (scrollTop + at.y) * ratio - at.y);
  }

  #fit(): void {
    const width = Math.max(...this.#canvas.draft.nodes.map(({ x }) => x + CARD.width));
    // Fits the width alone. The scroll to the corner then overrides the one that #zoomTo has made.
    this.#zoomTo(fittingZoom(this.#viewport.clientWidth, width));
    this.#viewport.scrollTo(0, 0);
  }

  #rememberView(): void {
    const { draft } = this.#canvas;
    draft.look({ ...draft.viewport, x: this.#viewport.scrollLeft, y: this.#viewport.scrollTop });
  }
}
