/*
 * Follows one pointer from press to release on the current card, reports the offset to show while
 * it moves, and at the end reports a step of -1, 0 or 1. Distance or speed can each cause a step.
 * The listeners share the running drag and a flag that keeps the click after a real drag from
 * selecting a card.
 */
import { motionReduced } from "../../../conversation/text/streaming/reduced-motion.ts";

const FREE_PX = 180;
const CLICK_SLACK_PX = 6;
const FLICK_PX_PER_SECOND = 650;

/** Beyond its free range the card resists. */
export function shownOffset(delta: number): number {
  const beyond = Math.abs(delta) - FREE_PX;
  return beyond <= 0 ? delta : Math.sign(delta) * (FREE_PX + beyond * 0.18);
}

/** Dragging to the right brings the previous card. */
export function stepAfterDrag(delta: number, velocity: number, cardWidth: number): -1 | 0 | 1 {
  // A 224 px card needs more than 49.28 px; the cap of 160 takes over from widths of about 727 px.
  const threshold = Math.min(160, 0.22 * cardWidth);
  if (delta > threshold || velocity > FLICK_PX_PER_SECOND) return -1;
  return delta < -threshold || velocity < -FLICK_PX_PER_SECOND ? 1 : 0;
}

interface Drag {
  card: HTMLElement;
  pointerId: number;
  startX: number;
  lastX: number;
  lastTime: number;
  /** Of the last move alone. */
  velocity: number;
}

export interface DragHandlers {
  move(card: HTMLElement, offset: number): void;
  finish(step: -1 | 0 | 1): void;
}

/** Lets the deck's current card be dragged sideways. */
export function bindCardDrag(deck: HTMLElement, handlers: DragHandlers): void {
  let drag: Drag | null = null;
  let suppressClick = false;

  deck.addEventListener("pointerdown", ({ target, button, pointerId, clientX, timeStamp }) => {
    const handle = (target as Element).closest<HTMLElement>(".is-current > .doz-ariz-popular-card-select");
    // Without this the deck would still slide under the pointer for somebody who asked for less
    // motion.
    if (!handle || button !== 0 || motionReduced()) return;
    const card = handle.parentElement!;
    drag = { card, pointerId, startX: clientX, lastX: clientX, lastTime: timeStamp, velocity: 0 };
    suppressClick = false;
    card.classList.add("is-dragging");
    // Keeps moves and the release coming when the pointer leaves the card.
    card.setPointerCapture(pointerId);
    handle.focus({ preventScroll: true });
  });

  deck.addEventListener("pointermove", (event) => {
    // Covers both no drag at all and a second finger with another id.
    if (drag?.pointerId !== event.pointerId) return;
    event.preventDefault();
    // Pixels per millisecond, times 1000; two events with the same time count as 1 ms apart, which
    // avoids a division by zero. 8 px in 16 ms give 500.
    drag.velocity = ((event.clientX - drag.lastX) / Math.max(1, event.timeStamp - drag.lastTime)) * 1000;
    drag.lastX = event.clientX;
    drag.lastTime = event.timeStamp;
    const offset = shownOffset(drag.lastX - drag.startX);
    // Judged anew on each move, so a card dragged back to within 6 px of its start can be clicked
    // again.
    suppressClick = Math.abs(offset) > CLICK_SLACK_PX;
    handlers.move(drag.card, offset);
  });

  function finishLlmWikiPopularDrag({ type, pointerId }: PointerEvent): void {
    if (drag?.pointerId !== pointerId) return;
    const { card, startX, lastX, velocity } = drag;
    // Cleared first, because a release is followed by `lostpointercapture`, which must not finish
    // the drag twice. The class goes before `finish` too: the deck's update doesn't move a card
    // that is still marked as dragging.
    drag = null;
    card.classList.remove("is-dragging");
    handlers.finish(type === "pointerup" ? stepAfterDrag(lastX - startX, velocity, card.offsetWidth) : 0);
    // The click that follows the release comes first.
    setTimeout(() => {
      suppressClick = false;
    });
  }
  for (const type of ["pointerup", "pointercancel", "lostpointercapture"] as const) {
    deck.addEventListener(type, finishLlmWikiPopularDrag);
  }

  function swallowClick(event: Event): void {
    if (!suppressClick) return;
    event.preventDefault();
    event.stopPropagation();
  }
  deck.addEventListener("click", swallowClick, { capture: true });
}
