// Glides a scrolling body towards its growing end, until the user scrolls up.
import { motionReduced } from "../text/streaming/reduced-motion.ts";

export interface ScrollFollower {
  /** Glides to the end, unless the user has scrolled away from it; `force` overrides that. */
  follow(force?: boolean): void;
  /** Goes to the end at once and follows from there. */
  jump(): void;
  /** Keeps the view where it is, as if the user had scrolled. */
  hold(): void;
  isFollowing(): boolean;
}

const TIME_CONSTANT_MS = 90;
/** A late frame doesn't make up for its delay with a leap. */
const LONGEST_STEP_MS = 50;
const AT_END_PX = 2;
/** How long the view may go on moving after the pointer or a key was let go. */
const GESTURE_MS = 500;
const keysThatScrollUp = ["ArrowUp", "PageUp", "Home"];

export const distanceToEnd = (body: Element): number => body.scrollHeight - body.clientHeight - body.scrollTop;

export function createConversationScrollFollower(
  body: HTMLElement,
  getSessionId: () => string | undefined,
  canFollow: () => boolean = () => true,
): ScrollFollower {
  let frame: number | undefined;
  let sessionId = getSessionId();
  let previousStepAt = 0;
  let knownTop = body.scrollTop;
  let knownEnd = 0;
  let paused = false;
  /** Endless while the pointer is held down, as on the scroll bar. */
  let gestureEndsAt = -Infinity;

  function stop(): void {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = undefined;
  }

  function notePosition(): void {
    knownTop = body.scrollTop;
    knownEnd = body.scrollHeight - body.clientHeight;
  }

  /** The browser moves the view up as well, when content folds away or a card leaves. */
  function userMovedUp(): boolean {
    if (performance.now() > gestureEndsAt) return false;
    const grown = body.scrollHeight - body.clientHeight - knownEnd;
    return body.scrollTop < knownTop + Math.min(0, grown) - 1;
  }

  function endGesture(): void {
    gestureEndsAt = performance.now() + GESTURE_MS;
  }

  function hold(): void {
    stop();
    paused = true;
    notePosition();
  }

  function jump(): void {
    stop();
    paused = false;
    sessionId = getSessionId();
    body.scrollTop = body.scrollHeight;
    notePosition();
  }

  function step(time: number): void {
    frame = undefined;
    if (!canFollow() || getSessionId() !== sessionId) return;
    if (userMovedUp()) {
      hold();
      return;
    }
    const from = body.scrollTop;
    const distance = distanceToEnd(body);
    const ratio = 1 - Math.exp(-Math.min(LONGEST_STEP_MS, time - previousStepAt) / TIME_CONSTANT_MS);
    previousStepAt = time;
    body.scrollTop = from + (distance < 1 ? distance : Math.max(1, distance * ratio));
    notePosition();
    if (distance >= 1 && knownTop > from) frame = requestAnimationFrame(step);
  }

  function follow(force = false): void {
    if (!canFollow()) {
      stop();
      return;
    }
    if (getSessionId() !== sessionId) {
      stop();
      sessionId = getSessionId();
      paused = false;
    }
    if (force || distanceToEnd(body) <= AT_END_PX) paused = false;
    if (frame !== undefined || paused) return;
    if (motionReduced()) {
      jump();
      return;
    }
    if (distanceToEnd(body) <= 0) return;
    notePosition();
    previousStepAt = performance.now();
    frame = requestAnimationFrame(step);
  }

  function onScroll(): void {
    if (userMovedUp()) hold();
    if (distanceToEnd(body) <= AT_END_PX) paused = false;
    notePosition();
  }

  function onWheel({ deltaY }: WheelEvent): void {
    if (deltaY >= 0) return;
    // A wheel that can't move the view, as in a short thread, is no wish to stay. A fast one has moved it by now.
    if (body.scrollTop > 0) hold();
    else endGesture();
  }
  body.addEventListener("wheel", onWheel, { passive: true });
  // Text can't be selected while it slides away under the pointer.
  body.addEventListener("pointermove", ({ buttons }) => buttons === 1 && getSelection()?.type === "Range" && hold());
  body.addEventListener("pointerdown", () => {
    gestureEndsAt = Infinity;
  });
  for (const end of ["pointerup", "pointercancel"]) {
    body.ownerDocument.addEventListener(end, () => gestureEndsAt === Infinity && endGesture());
  }
  body.ownerDocument.addEventListener("keydown", ({ key }) => keysThatScrollUp.includes(key) && endGesture());
  body.addEventListener("scroll", onScroll, { passive: true });
  return { follow, jump, hold, isFollowing: () => frame !== undefined };
}
