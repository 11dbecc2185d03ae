import { latestInput } from "./latest-input.ts";

/**
 * For a dialog that opens by itself: never into the user's typing, since the keys would go to the dialog. Returns what
 * calls back once no key has been pressed for so long, nor `mayBeTyping` was true. Each call replaces the one before.
 */
export function createTypingPause(pauseMs: number, mayBeTyping = () => false): (open: () => void) => void {
  const before = latestInput();
  let lastKeyAt = before?.type === "keydown" ? before.timeStamp : Number.NEGATIVE_INFINITY;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  document.addEventListener("keydown", () => (lastKeyAt = performance.now()), { capture: true });

  return function whenPaused(open) {
    clearTimeout(waiting);
    if (mayBeTyping()) lastKeyAt = performance.now();
    const left = lastKeyAt + pauseMs - performance.now();
    if (left <= 0) open();
    else waiting = setTimeout(() => whenPaused(open), left);
  };
}
