import { keyRefusedAt } from "./double-click.ts";

/** Nobody reads a question faster. */
const READING_MS = 400;
/** Whoever takes the question for something else presses the key again sooner, and whoever waits for an answer later. */
const PRESSING_ON_MS = 600;
/** By then the question has been seen, however the user presses. */
const LONGEST_WAIT_MS = 1000;
/** Nobody pauses longer within a text. */
const TYPING_MS = 1000;

const controls = "button, a[href], [role=button]";

interface Exceptions {
  /** Parts of the place that take every press: the user may be using them. */
  apart?: readonly HTMLElement[];
  /** Keys are refused for so much longer. */
  keysMs?: number;
  /** Clicks count at once: only keys may be meant for what was there before. */
  takesClicks?: boolean;
}

/**
 * What has just come up, or has just changed its text, takes no press in its first moment: the user meant what was there
 * before. Such a press changes nothing, not even the focus, and a key counts only after a quiet moment; a click that a
 * program makes isn't bound by it. Returns what to call at each draw with what the place shows, or with null.
 */
export function holdEarlyPresses(place: HTMLElement, exceptions: Exceptions = {}): (shown: unknown) => void {
  const { apart = [], keysMs = 0, takesClicks = false } = exceptions;
  // There the user goes on working, however they press.
  const hasGivenWay = apart.length > 0;
  let readableAt = 0;
  let cameUpAt = 0;
  let pressedAt = Number.POSITIVE_INFINITY;
  let lastTyped: KeyboardEvent | undefined;
  let current: unknown = null;
  let latest: object | undefined;

  function refusePress(event: MouseEvent): void {
    // While the page is busy a press waits, and was meant for what the user saw then.
    const startedAt = event.type === "click" ? Math.min(pressedAt, event.timeStamp) : event.timeStamp;
    if (event.detail === 0 || startedAt >= readableAt || isApart(event)) return;
    // A press beside the controls would take the focus.
    if (event.type === "mousedown" || isControl(event)) refuse(event);
  }

  function refuseKey(event: KeyboardEvent): void {
    const { key, target, timeStamp } = event;
    // Right behind a letter on the same button it belongs to a text that the user believes to be writing.
    const isTyped = target === lastTyped?.target && timeStamp < lastTyped.timeStamp + TYPING_MS;
    if (/^\S$/.test(key)) lastTyped = event;
    const isPressedOn = !hasGivenWay && timeStamp < keyRefusedAt + PRESSING_ON_MS;
    const isPress = key === "Escape" ? target === place : /^(Enter| )$/.test(key) && isControl(event);
    const isEarly = isTyped || isPressedOn || timeStamp < readableAt + keysMs;
    if (!isPress || !isEarly || isApart(event)) return;
    refuse(event);
    if (!hasGivenWay && performance.now() < cameUpAt + LONGEST_WAIT_MS) void hold(PRESSING_ON_MS);
  }

  const isApart = ({ target }: Event) => apart.some((part) => part.contains(target as Element));
  const isControl = ({ target }: Event) => target === place || (target as Element).closest(controls) !== null;

  async function hold(holdMs: number): Promise<void> {
    const question = {};
    latest = question;
    readableAt = Number.POSITIVE_INFINITY;
    if (!takesClicks) place.ariaDisabled = "true";
    // A busy page draws the place much later than it makes it.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    if (latest !== question) return;
    readableAt = performance.now() + holdMs;
    await new Promise((resolve) => setTimeout(resolve, holdMs));
    if (latest === question) place.ariaDisabled = null;
  }

  for (const part of apart) part.ariaDisabled = "false";
  place.addEventListener("pointerdown", ({ timeStamp }) => (pressedAt = timeStamp), true);
  if (!takesClicks) {
    for (const type of ["mousedown", "click"] as const) place.addEventListener(type, refusePress, true);
  }
  place.addEventListener("keydown", refuseKey, true);
  return (shown) => {
    if (shown === current) return;
    current = shown;
    cameUpAt = performance.now();
    if (shown !== null) void hold(READING_MS);
  };
}

function refuse(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
