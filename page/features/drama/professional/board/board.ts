/*
 * Runs the board: each update looks up the open episode afresh, then draws the stage or a start
 * card, the zoom bar, the arrows, the scene filter and the strip from it. Zooming, arranging and
 * adding edit the draft first and then call `canvas.changed()`, which brings the drawing up to
 * date. Dragging takes a shorter way and touches only the moved node and the arrows.
 */
import { html, render, type TemplateResult } from "lit-html";
import { dramaAction } from "../../look/action.ts";
import type { BoardRoom, ProfessionalCanvas } from "../rooms.ts";
import { type BoardView, boardView, shownNodes } from "./board-view.ts";
import { createNodeDrag } from "./drag.ts";
import { drawEdges } from "./edges.ts";
import { appendNewShot } from "./episode-shots.ts";
import { editableLayout, type Place, stageSize } from "./layout.ts";
import { sceneFilter } from "./scenes.ts";
import { shotStrip } from "./shot-strip.ts";
import { boardStage } from "./stage.ts";
import { startCard } from "./start-cards.ts";
import { t } from "./texts.ts";
import { bindViewport } from "./viewport.ts";
import { fittingZoom, zoomedBy, zoomStep } from "./zoom.ts";

/** The open episode laid out: its assets at the left, its shots beside them, and arrows for what refers to what. */
export function openBoard(canvas: ProfessionalCanvas): BoardRoom {
  const { board: place, scenes, strip } = canvas.places;
  const closing = new AbortController();
  let view: BoardView | undefined;

  render(
    html`<div class="drama-canvas-viewport" tabindex="0" aria-label=${t("board")}></div><div class="drama-canvas-zoom"></div>`,
    place,
  );
  const [viewport, zoomBar] = place.children as unknown as [HTMLElement, HTMLElement];

  // Runs at each step of a drag, so it skips the full update. The nodes are looked up again
  // because the arrows take their ends from the places in `view`.
  const drag = createNodeDrag(canvas, (node, to) => {
    Object.assign(node.style, { left: `${to.x}px`, top: `${to.y}px` });
    if (view) view.nodes = shownNodes(canvas, view.project, view.episode);
    redrawEdges();
  });

  function redrawEdges(): void {
    const layer = viewport.querySelector<SVGSVGElement>(".drama-canvas-edges");
    if (view && layer) drawEdges(layer, view);
  }

  function update(): void {
    view = boardView(canvas);
    const isEmpty = !view?.shots.length;
    render(view && !isEmpty ? boardStage(view, drag) : startCard(canvas), viewport);
    zoomBar.hidden = isEmpty;
    render(zoomTools(view?.zoom ?? 1), zoomBar);
    // Comes after the stage is drawn, since the layer for the arrows is found inside it.
    redrawEdges();
    const filter = isEmpty ? undefined : sceneFilter(canvas);
    scenes.hidden = !filter;
    render(filter, scenes);
    render(shotStrip(canvas, view), strip);
  }

  // Keeps the point under `at` where it is. From zoom 1 to 2, scrolled to 100 with `at.x` 200, it
  // scrolls to (100 + 200) · 2 − 200 = 400.
  function zoomTo(zoom: number, at: Place = { x: viewport.clientWidth / 2, y: viewport.clientHeight / 2 }): void {
    const episode = canvas.episode();
    if (!episode || !view || zoom === view.zoom) return;
    // The ratio and the scroll position are read before `changed`, which replaces `view` and
    // resizes the stage; scrolling waits until after it, when the new size allows the new
    // position.
    const ratio = zoom / view.zoom;
    const { scrollLeft, scrollTop } = viewport;
    editableLayout(episode).viewport.zoom = zoom;
    canvas.changed();
    viewport.scrollTo((scrollLeft + at.x) * ratio - at.x, (scrollTop + at.y) * ratio - at.y);
  }

  function fit(): void {
    const episode = canvas.episode();
    // A viewport without width, as when it is hidden, gives nothing to fit to.
    if (!episode || !view || viewport.clientWidth === 0) return;
    const zoom = fittingZoom(viewport.clientWidth, stageSize(view.nodes).width);
    editableLayout(episode).viewport = { x: 0, y: 0, zoom };
    canvas.changed();
    viewport.scrollTo(0, 0);
  }

  const zoomTools = (
    zoom: number,
  ): TemplateResult => html`${dramaAction({ label: t("zoomOut"), icon: "minus", iconOnly: true, run: () => zoomTo(zoomStep(zoom, -1)) })}
    <output>${Math.round(100 * zoom)}%</output>
    ${dramaAction({ label: t("zoomIn"), icon: "plus", iconOnly: true, run: () => zoomTo(zoomStep(zoom, 1)) })}
    ${dramaAction({ label: t("fit"), icon: "arrows-maximize", iconOnly: true, run: fit })}`;

  async function addShot(): Promise<void> {
    if (!canvas.draft) await canvas.createProject();
    // Read only now, because creating the project is what provides the draft.
    const { draft } = canvas;
    const episode = canvas.episode();
    if (!draft || !episode) return;
    const shot = appendNewShot(draft, episode);
    canvas.changed();
    // Selecting follows the redraw, or there would be no node to scroll to yet.
    select(shot.id);
  }

  function arrange(): void {
    const episode = canvas.episode();
    if (!episode) return;
    // Without stored places the nodes return to the automatic layout; the zoom stays.
    editableLayout(episode).positions = {};
    canvas.changed();
  }

  function select(id: string): void {
    canvas.select(id);
    const node = viewport.querySelector(`[data-professional-shot="${id}"], [data-professional-asset="${id}"]`);
    node?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }

  function reveal(shotId: string): void {
    const node = view?.nodes.find(({ id }) => id === shotId);
    // A shot outside the chosen scene has no node, so nothing scrolls.
    if (!node || !view) return;
    const { zoom } = view;
    // Leaves some room before the node: a place of 264 at zoom 0.5 scrolls to (264 − 100) · 0.5 =
    // 82.
    viewport.scrollTo(Math.max(0, node.place.x - 100) * zoom, Math.max(0, node.place.y - 50) * zoom);
  }

  bindViewport(
    viewport,
    { zoomBy: (factor, at) => view && zoomTo(zoomedBy(view.zoom, factor), at), fit },
    closing.signal,
  );

  return {
    update,
    arrange,
    addShot,
    select,
    reveal,
    // Ends a drag that is still running too, whose listeners sit on a node's head and not under
    // `closing`.
    dispose() {
      closing.abort();
      drag.end();
    },
  };
}
