/*
 * Sets the sidebar's width as a CSS property on the document and lets a pointer drag change it.
 * `preferred` is the user's wish, or null for automatic, while `width` is what fits at the moment.
 * A drag changes `width` through `apply`, and only a release after movement copies it to
 * `preferred` and storage. Cancelling, or resizing the window, ends the drag and goes back to
 * `preferred`.
 */
import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";

export const STORAGE_KEY = "corvanta.sidebar-width";
/** Written by an older layout, in pixels of the display. */
export const LEGACY_STORAGE_KEY = "corvanta.sidebar-width-px";
export const MIN_WIDTH = 240;
export const MAX_WIDTH = 640;
/**
 * Older values up to this one are ignored and leave the width automatic.
 */
const widestLegacyDefault = 500;

export interface SidebarWidth {
  sync(): void;
  dispose(): void;
}

/**
 * Keeps the thread list at the width that the user gave it with the handle, or at its share of the window while he gave
 * none. What a narrow window takes away comes back with the next wide one.
 */
export function initializeSidebarWidth(
  handle: HTMLElement,
  isCollapsed: () => boolean,
  minimumWorkbenchWidth: () => number = () => 0,
): SidebarWidth {
  let preferred = readPreferredWidth();
  let width = 0;
  let drag: { pointerId: number; startX: number; startWidth: number; hasMoved: boolean } | null = null;

  // Writes "auto" as well, so that the key exists from now on and the older one is not consulted
  // at the next start.
  writeStoredValue(STORAGE_KEY, preferred === null ? "auto" : String(preferred));

  // Without a preference the width is 16 % of the window, held between 240 and 320: 256 in a
  // window of 1600, 320 in one of 2400.
  function apply(wanted = preferred ?? Math.min(320, Math.max(MIN_WIDTH, innerWidth * 0.16))): void {
    const most = Math.min(MAX_WIDTH, Math.floor(innerWidth / 2), innerWidth - minimumWorkbenchWidth());
    // The minimum is applied last and so beats the upper limit: a window of 400 allows 200, but
    // the sidebar still gets 240.
    width = Math.max(MIN_WIDTH, Math.min(most, Math.round(wanted)));
    document.documentElement.style.setProperty("--corvanta-sidebar-width", `${width}px`);
  }

  function begin(event: PointerEvent): void {
    // An open drag shuts out a second pointer, which would otherwise replace the start position.
    if (isCollapsed() || event.button !== 0 || drag) return;
    const { pointerId, clientX } = event;
    drag = { pointerId, startX: clientX, startWidth: width, hasMoved: false };
    handle.setPointerCapture(pointerId);
    document.body.classList.add("sidebar-resizing");
    event.preventDefault();
  }

  function move({ pointerId, clientX }: PointerEvent): void {
    if (drag?.pointerId !== pointerId) return;
    // Once set, this stays set, so a drag that returns to its starting point still counts as a
    // choice.
    drag.hasMoved ||= clientX !== drag.startX;
    if (drag.hasMoved) apply(drag.startWidth + clientX - drag.startX);
  }

  function release({ pointerId }: PointerEvent): void {
    if (drag?.pointerId !== pointerId) return;
    if (drag.hasMoved) {
      preferred = width;
      writeStoredValue(STORAGE_KEY, String(width));
    }
    end();
  }

  function cancel({ pointerId }: PointerEvent): void {
    if (drag?.pointerId !== pointerId) return;
    // Clears the drag first, then drops the trial width by applying the preference. After a normal
    // release `drag` is already null, so the lostpointercapture that follows returns above.
    end();
    apply();
  }

  function end(): void {
    if (!drag) return;
    const { pointerId } = drag;
    // Before the capture goes, since its loss counts as a cancelled drag.
    drag = null;
    if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId);
    document.body.classList.remove("sidebar-resizing");
  }

  function fitWindow(): void {
    end();
    apply();
  }

  const joined = new AbortController();
  const options = { signal: joined.signal };
  handle.addEventListener("pointerdown", begin, options);
  handle.addEventListener("pointermove", move, options);
  handle.addEventListener("pointerup", release, options);
  handle.addEventListener("pointercancel", cancel, options);
  handle.addEventListener("lostpointercapture", cancel, options);
  window.addEventListener("resize", fitWindow, options);
  apply();

  return {
    sync() {
      // Applying the preference in the middle of a drag would pull the handle away from the
      // pointer.
      if (!drag) apply();
    },
    dispose() {
      // Releases the capture and the body class, which would otherwise outlast the listeners.
      end();
      joined.abort();
    },
  };
}

function readPreferredWidth(): number | null {
  const stored = readStoredValue(STORAGE_KEY);
  if (stored === null) {
    const legacy = Number(readStoredValue(LEGACY_STORAGE_KEY));
    if (!(legacy > widestLegacyDefault && legacy <= MAX_WIDTH)) return null;
    // Converts display pixels to CSS pixels: 600 at a ratio of 2 becomes 300. Ratios below 1 count
    // as 1, so the value is never enlarged by them.
    return Math.max(MIN_WIDTH, Math.round(legacy / Math.max(1, devicePixelRatio)));
  }
  const width = Number(stored);
  // "auto" becomes NaN and gives null, as does a width below the minimum, while one that is too
  // large is cut to the maximum.
  return Number.isFinite(width) && width >= MIN_WIDTH ? Math.min(MAX_WIDTH, width) : null;
}
