import { html, type TemplateResult } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { t } from "../texts.ts";
import type { Point } from "../tools/region.ts";
import type { Workbench } from "../work/workbench.ts";

/** A capture of the page, on which the user draws the area that should change. Escape gives up. */
export function regionPicker({ tools, viewport }: Workbench): TemplateResult {
  const picture = tools.capture!.images[viewport === "desktop" ? 0 : 1]!;

  function begin(event: PointerEvent): void {
    const area = event.currentTarget as HTMLElement;
    const frame = area.querySelector<HTMLElement>(".region")!;
    const from = placeIn(area, event);
    const dragging = new AbortController();
    const options = { signal: dragging.signal };
    area.setPointerCapture(event.pointerId);
    area.addEventListener("pointermove", (move) => draw(frame, from, placeIn(area, move)), options);
    area.addEventListener("pointercancel", () => dragging.abort(), options);
    area.addEventListener(
      "pointerup",
      (end) => {
        dragging.abort();
        frame.hidden = true;
        tools.selectRegion(from, placeIn(area, end));
      },
      options,
    );
  }

  function giveUp(event: KeyboardEvent): void {
    if (event.key !== "Escape") return;
    event.preventDefault();
    tools.dropRegion();
  }

  return html`<div
    class="image-to-ui-region-picker"
    tabindex="0"
    ${ref(takeFocus)}
    aria-label=${t("dragRegion")}
    @pointerdown=${begin}
    @keydown=${giveUp}
  >
    <img src="data:image/png;base64,${picture.data}" alt="" draggable="false" />
    <div class="region" hidden></div>
    <p>${t("dragRegion")}</p>
  </div>`;
}

/**
 * Once, when it appears: a function of its own at each drawing would be called at each. It is called before the picker is
 * in the page, where nothing can take the focus.
 */
const takeFocus = (picker: Element | undefined) => queueMicrotask(() => (picker as HTMLElement | undefined)?.focus());

/** As shares of the picture's width and height. */
function placeIn(area: Element, { clientX, clientY }: PointerEvent): Point {
  const { left, top, width, height } = area.getBoundingClientRect();
  const share = (offset: number, length: number) => Math.min(Math.max(offset / length, 0), 1);
  return { x: share(clientX - left, width), y: share(clientY - top, height) };
}

function draw(frame: HTMLElement, from: Point, to: Point): void {
  const percent = (share: number) => `${share * 100}%`;
  frame.hidden = false;
  frame.style.left = percent(Math.min(from.x, to.x));
  frame.style.top = percent(Math.min(from.y, to.y));
  frame.style.width = percent(Math.abs(from.x - to.x));
  frame.style.height = percent(Math.abs(from.y - to.y));
}
