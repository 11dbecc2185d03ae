// When a dialog may open. One that answers a press opens at once. Any other opens by itself, and never into the user's
// typing or clicking, since the next key or click would go to it.

/** The host answers sooner, and nobody begins anything else within it. */
const MOMENT_MS = 1000;

/** Longer than between two words, and short enough for what waits for the answer. */
const PAUSE_MS = 2000;

/** Nobody presses on for so long without a pause, and a question must be asked at some time. */
const LONGEST_WAIT_MS = 60_000;

let latest: Event | undefined;
let asking: Event | undefined;
let lastKeyAt = Number.NEGATIVE_INFINITY;
/** Of a key or the pointer. */
let lastPressAt = Number.NEGATIVE_INFINITY;

function follow(event: Event): void {
  if (event.type !== "click") lastPressAt = performance.now();
  if (event.type === "keydown") lastKeyAt = lastPressAt;
  // The second press of a double click begins nothing new.
  const isRepeated = event instanceof MouseEvent && event.target === asking?.target && isDialogExpected();
  if (!isRepeated) latest = event;
}

/** Listens once, however often it is called. */
export function followInput(): void {
  for (const type of ["pointerdown", "keydown", "click"]) addEventListener(type, follow, true);
}

/** Call it in the press that asks for something, if a dialog is to ask back. */
export function expectDialog(): void {
  asking = latest;
}

/** Whether a dialog that opens now answers that press. By a later one, the user may have gone on. */
const isDialogExpected = (): boolean =>
  asking !== undefined && asking === latest && performance.now() - asking.timeStamp < MOMENT_MS;

/**
 * Resolves at once for a dialog that is expected, else once neither a key nor the pointer was pressed for so long. Then the
 * dialog opens unasked, which the answer says.
 */
export async function whenDialogMayOpen(pauseMs = PAUSE_MS): Promise<boolean> {
  if (isDialogExpected()) return false;
  const latestAt = performance.now() + LONGEST_WAIT_MS;
  for (;;) {
    const left = Math.min(lastPressAt + pauseMs, latestAt) - performance.now();
    if (left <= 0) return true;
    await new Promise((resolve) => setTimeout(resolve, left));
  }
}

/**
 * Returns what calls back once no key has been pressed for so long, nor `mayBeTyping` was true. Each call replaces the one
 * before.
 */
export function createTypingPause(pauseMs: number, mayBeTyping = () => false): (open: () => void) => void {
  let maybeTypedAt = Number.NEGATIVE_INFINITY;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  followInput();

  return function whenPaused(open) {
    clearTimeout(waiting);
    if (mayBeTyping()) maybeTypedAt = performance.now();
    const left = Math.max(lastKeyAt, maybeTypedAt) + pauseMs - performance.now();
    if (left <= 0) open();
    else waiting = setTimeout(() => whenPaused(open), left);
  };
}
