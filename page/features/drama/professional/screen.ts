import { html, nothing, render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { canvasHead } from "./header.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { projectRail } from "./rail.ts";
import type { CanvasPlaces } from "./rooms.ts";
import "./professional.css";

const t = defineTexts({
  rail: { "zh-CN": "项目与剧集", "en-US": "Projects and episodes" },
  details: { "zh-CN": "详情", "en-US": "Details" },
  close: { "zh-CN": "关闭详情", "en-US": "Close details" },
});

/** The canvas without its contents. Each region is drawn by itself, so that no room disturbs another. */
export function buildCanvas(canvas: InnerCanvas): { element: HTMLElement; places: CanvasPlaces } {
  const element = Object.assign(document.createElement("div"), { className: "drama-pro" });
  render(
    html`<div class="drama-pro-frame">
      <header class="drama-pro-head"></header>
      <nav class="drama-pro-rail" aria-label=${t("rail")}></nav>
      <main class="drama-pro-main">
        <div class="drama-pro-board"></div>
        <p class="drama-pro-status" role="status"></p>
        <div class="drama-pro-tasks"></div>
        <div class="drama-pro-strip"></div>
      </main>
      <aside class="drama-pro-inspector" aria-label=${t("details")} hidden></aside>
    </div>`,
    element,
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
  return {
    element,
    places: {
      board: region(element, "board"),
      strip: region(element, "strip"),
      tasks: region(element, "tasks"),
    },
  };
}

/** Draws what belongs to no room. Returns the content of the inspector. */
export function drawCanvas(canvas: InnerCanvas): HTMLElement {
  const { element, message, inspector } = canvas;
  element.ariaBusy = String(canvas.isBusy);
  element.classList.toggle("rail-open", canvas.isRailOpen);
  render(canvasHead(canvas), region(element, "head"));
  render(projectRail(canvas), region(element, "rail"));

  const status = region(element, "status");
  status.classList.toggle("failed", message.isFailure);
  status.textContent = message.text;

  const aside = region(element, "inspector");
  aside.hidden = !inspector;
  render(inspector ? keyed(inspector.title, inspectorView(canvas, inspector)) : nothing, aside);
  return aside.querySelector<HTMLElement>(".drama-pro-details") ?? aside;
}

const inspectorView = (canvas: InnerCanvas, { title, view }: NonNullable<InnerCanvas["inspector"]>) => html`
  <header class="drama-pro-inspector-head">
    <h3>${title}</h3>
    <button
      type="button"
      class="icon-button small"
      aria-label=${t("close")}
      data-tooltip=${t("close")}
      @click=${() => canvas.rooms.inspector.close()}
    >
      ${icon("x")}
    </button>
  </header>
  <div class="drama-pro-details">${view()}</div>
`;

const region = (element: HTMLElement, name: string) => element.querySelector<HTMLElement>(`.drama-pro-${name}`)!;
