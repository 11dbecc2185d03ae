/** Nobody reads a question faster. */
const READING_MS = 400;

/**
 * A card can come up under the pointer just as the user presses something else. So for its first moment its buttons answer
 * neither the pointer nor a key; a click that a program makes isn't bound by it. The same goes for a place into which a
 * card gives way, but for `apart`, which the user may be using. Returns what to call when a question or place comes up.
 */
export function holdEarlyPresses(card: HTMLElement, apart?: HTMLElement): () => Promise<void> {
  let readableAt = 0;
  let pressedAt = Number.POSITIVE_INFINITY;
  let latest: object | undefined;

  function hold(event: MouseEvent | KeyboardEvent): void {
    const isPress = event instanceof KeyboardEvent ? /^(Enter| )$/.test(event.key) : event.detail > 0;
    // While the page is busy a press waits, and was meant for what the user saw then.
    const startedAt = event.type === "click" ? Math.min(pressedAt, event.timeStamp) : event.timeStamp;
    const control = (event.target as Element).closest("button, a[href], [role=button]");
    if (!isPress || startedAt >= readableAt || !control || apart?.contains(control)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  if (apart) apart.ariaDisabled = "false";
  card.addEventListener("pointerdown", ({ timeStamp }) => (pressedAt = timeStamp), true);
  card.addEventListener("click", hold, true);
  card.addEventListener("keydown", hold, true);
  return async () => {
    const question = {};
    latest = question;
    readableAt = Number.POSITIVE_INFINITY;
    card.ariaDisabled = "true";
    // A busy page draws the card much later than it makes it.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    await new Promise((resolve) => setTimeout(resolve, READING_MS));
    if (latest !== question) return;
    readableAt = performance.now();
    card.ariaDisabled = null;
  };
}
