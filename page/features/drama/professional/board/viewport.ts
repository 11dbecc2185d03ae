import { isKeyForCanvas } from "../../../creative/canvas/canvas-keys.ts";
import type { Place } from "./layout.ts";

export interface ViewportPorts {
  /** `at` is a point of the viewport, under which the same thing stays. */
  zoomBy(factor: number, at: Place): void;
  fit(): void;
}

/** The wheel or a pinch zooms around the pointer, F fits the board, and the empty ground, Space or the middle button pans. */
export function bindViewport(viewport: HTMLElement, ports: ViewportPorts, signal: AbortSignal): void {
  let isSpaceHeld = false;

  function wheel(event: WheelEvent): void {
    // Sideways it scrolls, as everywhere.
    if (event.shiftKey || Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
    event.preventDefault();
    const { left, top } = viewport.getBoundingClientRect();
    const lines = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : 1;
    const factor = Math.exp((-event.deltaY * lines) / (event.ctrlKey ? 100 : 800));
    ports.zoomBy(factor, { x: event.clientX - left, y: event.clientY - top });
  }

  function press(event: PointerEvent): void {
    const isOnNode = (event.target as Element).closest(".drama-pro-node, button");
    if (event.button !== 1 && (event.button !== 0 || (isOnNode && !isSpaceHeld))) return;
    event.preventDefault();
    event.stopPropagation();
    const { scrollLeft, scrollTop } = viewport;
    const panning = new AbortController();
    viewport.setPointerCapture(event.pointerId);
    viewport.classList.add("is-panning");
    const listening = { signal: AbortSignal.any([panning.signal, signal]) };
    const end = () => {
      panning.abort();
      viewport.classList.remove("is-panning");
    };
    viewport.addEventListener(
      "pointermove",
      ({ clientX, clientY }) => {
        viewport.scrollTo(scrollLeft + event.clientX - clientX, scrollTop + event.clientY - clientY);
      },
      listening,
    );
    viewport.addEventListener("pointerup", end, listening);
    viewport.addEventListener("pointercancel", end, listening);
  }

  const releaseSpace = () => {
    isSpaceHeld = false;
  };

  function pressKey(event: KeyboardEvent): void {
    if (!isKeyForCanvas(event, viewport) || isCovered(viewport)) return;
    const isOnGround = event.target === document.body || event.target === viewport;
    if (event.code === "Space" && isOnGround) {
      event.preventDefault();
      isSpaceHeld = true;
    } else if (event.key.toLowerCase() === "f" && !event.ctrlKey && !event.metaKey && !event.altKey) ports.fit();
  }

  viewport.addEventListener("wheel", wheel, { signal, passive: false });
  // Before the head of a node hears of it.
  viewport.addEventListener("pointerdown", press, { signal, capture: true });
  document.addEventListener("keydown", pressKey, { signal });
  document.addEventListener("keyup", ({ code }) => code === "Space" && releaseSpace(), { signal });
  addEventListener("blur", releaseSpace, { signal });
}

/** Whether a layer of the studio lies over the canvas. */
function isCovered(viewport: HTMLElement): boolean {
  const layer = document.querySelector(".drama-overlay");
  return layer !== null && !layer.contains(viewport);
}
