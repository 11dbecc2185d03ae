/** Nobody reads a question faster. */
const READING_MS = 400;
/** Whoever answers one card after the other by keyboard presses the same keys once more after the last. */
const HABIT_MS = 600;

const controls = "button, a[href], [role=button]";

/**
 * What has just come up, or has just changed its text, takes no press in its first moment: the user meant what was there
 * before. Such a press changes nothing, not even the focus; a click that a program makes isn't bound by it. The same goes
 * for a place into which a card gives way, but for the parts `apart`: the user may be using them. Returns what to call at each draw
 * with what the place shows, or with null.
 */
export function holdEarlyPresses(place: HTMLElement, ...apart: HTMLElement[]): (shown: unknown) => void {
  const habitMs = apart.length > 0 ? HABIT_MS : 0;
  let readableAt = 0;
  let pressedAt = Number.POSITIVE_INFINITY;
  let lastKey: KeyboardEvent | undefined;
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
    // Right behind another key on the same button it belongs to a text that the user believes to be writing.
    const isTyped = target === lastKey?.target && key !== lastKey?.key && timeStamp < lastKey.timeStamp + READING_MS;
    lastKey = event;
    const isPress = key === "Escape" ? target === place : /^(Enter| )$/.test(key) && isControl(event);
    if (isPress && (isTyped || timeStamp < readableAt + habitMs) && !isApart(event)) refuse(event);
  }

  const isApart = ({ target }: Event) => apart.some((part) => part.contains(target as Element));
  const isControl = ({ target }: Event) => target === place || (target as Element).closest(controls) !== null;

  async function comeUp(): Promise<void> {
    const question = {};
    latest = question;
    readableAt = Number.POSITIVE_INFINITY;
    place.ariaDisabled = "true";
    // A busy page draws the place much later than it makes it.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    if (latest !== question) return;
    readableAt = performance.now() + READING_MS;
    await new Promise((resolve) => setTimeout(resolve, READING_MS));
    if (latest === question) place.ariaDisabled = null;
  }

  for (const part of apart) part.ariaDisabled = "false";
  place.addEventListener("pointerdown", ({ timeStamp }) => (pressedAt = timeStamp), true);
  for (const type of ["mousedown", "click"] as const) place.addEventListener(type, refusePress, true);
  place.addEventListener("keydown", refuseKey, true);
  return (shown) => {
    if (shown === current) return;
    current = shown;
    if (shown !== null) void comeUp();
  };
}

function refuse(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
