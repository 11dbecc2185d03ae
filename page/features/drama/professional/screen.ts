import { nothing, render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { defineTexts } from "../../../texts/texts.ts";
import { inspectorView } from "../look/canvas.ts";
import { canvasHead } from "./header.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { projectRail } from "./rail.ts";
import type { CanvasPlaces } from "./rooms.ts";

const t = defineTexts({
  rail: { "zh-CN": "项目与剧集", "en-US": "Projects and episodes" },
  details: { "zh-CN": "详情", "en-US": "Details" },
  close: { "zh-CN": "关闭详情", "en-US": "Close details" },
});

/** The regions of the canvas. Each is drawn by itself, so that no room disturbs another. */
export interface CanvasScreen {
  element: HTMLElement;
  head: HTMLElement;
  rail: HTMLElement;
  inspector: HTMLElement;
  places: CanvasPlaces;
}

export function buildCanvas(canvas: InnerCanvas): CanvasScreen {
  const region = (tag: string, className: string, ...children: Node[]) => {
    const element = Object.assign(document.createElement(tag), { className });
    element.append(...children);
    return element;
  };
  const head = region("header", "drama-head tight");
  const rail = region("nav", "drama-pro-rail");
  const inspector = region("aside", "drama-inspector");
  const board = region("div", "drama-pro-board-content");
  const tasks = region("div", "drama-pro-ai");
  const strip = region("footer", "drama-pro-order");
  const scenes = region("div", "drama-canvas-filter");
  rail.ariaLabel = t("rail");
  inspector.ariaLabel = t("details");
  for (const empty of [tasks, scenes, inspector]) empty.hidden = true;

  const element = region(
    "div",
    "drama-pro",
    head,
    rail,
    region("section", "drama-pro-board", board, tasks),
    strip,
    inspector,
  );
  // An action turns all buttons off. They keep their own state, and the focus stays where it is.
  element.addEventListener(
    "click",
    (event) => {
      if (!canvas.isBusy || !(event.target as Element).closest("button")) return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
  // In a small window the rail lies over the board until the user turns to something else.
  element.addEventListener("pointerdown", (event) => {
    const target = event.target as Element;
    if (canvas.isRailOpen && !rail.contains(target) && !target.closest(".drama-pro-menu")) canvas.showRail(false);
  });
  element.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    if (canvas.isRailOpen) canvas.showRail(false);
    else if (canvas.inspector) canvas.rooms.inspector.close();
    else return;
    // The panel beneath stays open.
    event.preventDefault();
    event.stopPropagation();
  });
  return { element, head, rail, inspector, places: { board, tasks, strip, scenes } };
}

/** Draws what belongs to no room. Returns the content of the inspector. */
export function drawCanvas(canvas: InnerCanvas): HTMLElement {
  const { element, head, rail, inspector: aside } = canvas.screen;
  element.ariaBusy = String(canvas.isBusy);
  element.classList.toggle("rail-open", canvas.isRailOpen);
  render(canvasHead(canvas), head);
  render(projectRail(canvas), rail);

  const { inspector } = canvas;
  aside.hidden = !inspector;
  const close = { label: t("close"), run: () => canvas.rooms.inspector.close() };
  const title = inspector?.title() ?? "";
  render(inspector ? keyed(title, inspectorView(title, close, inspector.view())) : nothing, aside);
  return aside;
}
