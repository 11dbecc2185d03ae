// Moments of the window's frame at which other subjects act; they join from their `glue.ts`.
import { createSignal } from "../../../shared/signal.ts";
import type { SecondarySurface } from "../state/chrome.ts";

/** The user has gone to another view or surface: what waited for an account or a set-up gives up. */
export const placeLeft = createSignal();

export const surfaceShown = createSignal<{ surface: SecondarySurface; previous: SecondarySurface }>();

/** All plugin panels but the given one close: their gates, timers and playback end. */
export const pluginPanelsHidden = createSignal<HTMLElement | undefined>();
