import type { ProfessionalCanvas } from "../rooms.ts";
import { type BoardNode, editableLayout, keptOnStage, type Place } from "./layout.ts";

/** A hand that only clicks trembles as well. */
const TREMBLE = 3;

const ARROWS: Readonly<Record<string, Place>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

export interface NodeDrag {
  /** For "pointerdown" on a node, which only its head moves. */
  begin(event: PointerEvent, node: BoardNode): void;
  /** For "keydown" on a node. Returns true if the key has moved it. */
  moveByKey(event: KeyboardEvent, node: BoardNode): boolean;
  /** Whether the last press has moved its node, and so wasn't a click. */
  hasMoved(): boolean;
  end(): void;
}

/** Moves the nodes of the board. Each step is written into the draft at once; `show` then moves what is on screen. */
export function createNodeDrag(canvas: ProfessionalCanvas, show: (node: HTMLElement, place: Place) => void): NodeDrag {
  let running: AbortController | undefined;
  let moved = false;

  function put(id: string, place: Place): Place | undefined {
    const episode = canvas.episode();
    if (!episode) return undefined;
    const kept = keptOnStage(place);
    editableLayout(episode).positions[id] = kept;
    return kept;
  }

  return {
    begin(event, { id, place: start }) {
      moved = false;
      const head = (event.target as Element).closest<HTMLElement>("header");
      if (!head || event.button !== 0 || canvas.isBusy) return;
      event.preventDefault();
      running?.abort();
      const zoom = canvas.episode()?.canvas?.viewport.zoom ?? 1;
      const drag = new AbortController();
      running = drag;
      const node = event.currentTarget as HTMLElement;
      node.focus({ preventScroll: true });
      head.setPointerCapture(event.pointerId);

      function follow({ clientX, clientY }: PointerEvent): void {
        const travel = { x: clientX - event.clientX, y: clientY - event.clientY };
        if (!moved && Math.hypot(travel.x, travel.y) < TREMBLE) return;
        moved = true;
        node.classList.add("is-dragging");
        const place = put(id, { x: start.x + travel.x / zoom, y: start.y + travel.y / zoom });
        if (place) show(node, place);
      }
      function release(): void {
        drag.abort();
        node.classList.remove("is-dragging");
        if (moved) canvas.changed();
      }
      const { signal } = drag;
      head.addEventListener("pointermove", follow, { signal });
      head.addEventListener("pointerup", release, { signal });
      head.addEventListener("pointercancel", release, { signal });
    },
    moveByKey(event, { id, place }) {
      const arrow = ARROWS[event.key];
      if (!arrow || event.ctrlKey || event.metaKey || event.altKey || canvas.isBusy) return false;
      const step = event.shiftKey ? 40 : 8;
      put(id, { x: place.x + step * arrow.x, y: place.y + step * arrow.y });
      canvas.changed();
      return true;
    },
    hasMoved: () => moved,
    end: () => running?.abort(),
  };
}
