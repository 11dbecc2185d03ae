/**
 * The one pass that brings the whole window up to date. It is synchronous, may be called at any time and as often as one
 * likes, and reads nothing but `state`.
 *
 * A region joins the pass once, when the page loads, by its `glue.ts`:
 *
 *     joinRender("sidebar", renderCollections);
 *
 * - The function draws one place of the window, named below, from `state`. It changes no state.
 * - It draws inside its own element of `el` with lit-html templates, which keep focus and scroll where they are.
 * - It is cheap when nothing changed: one pass with 300 threads takes less than 8 ms.
 * - `renderPlace("sidebar")` draws a place alone, where a change concerns nothing else.
 * - A region that a start doesn't show joins later, through `startAtFirstUse`.
 *
 * A region imports `render` from here; this module imports no region, so that there are no cycles. What regions share
 * lies beside it:
 *
 * - `selectors.ts`: what follows from `state`, such as `findSessionSummary`;
 * - `threads/`: `handleOpenSession`, `openNewThreadModal`, `enterWelcomeSurface`, `handleOpenWorkspace`,
 *   `handleSelectRecentProject`, `refreshBootstrap`, and for an answer that brings its own bootstrap data `showWorkbench`
 *   or, where the view stays, `takeWorkbench`;
 * - `start/`: `refreshDiagnostics`, `refreshAccountUsage`;
 * - `notices.ts`, `modals.ts`, `system.ts`.
 *
 * These use `chrome/views.ts`, `chrome/surfaces.ts` and `sidebar/marks-store.ts`, which therefore import none of them.
 */
import { state } from "./state.ts";

/** The places of the window in the order in which they are drawn; those before `bootstrap` exists come first. */
const alwaysDrawn = ["starterBinding", "composerExpert", "staticTexts", "loadingOverlay", "errorNotice"] as const;
const drawnWithBootstrap = [
  "loginGate",
  "views",
  "chrome",
  "primaryState",
  "welcomeSurface",
  "conversation",
  "agentOffice",
  "inspector",
  "settings",
  "capabilityHub",
  "featurePanel",
  "help",
  "documentation",
  "sidebar",
  "taskDock",
  "composer",
  "composerAccess",
  "starterGuide",
  "modelMenu",
  "liveTail",
  "contextBudget",
  "commandPalette",
  "imageLightbox",
  "dialogs",
  "sendButton",
  "statusChip",
  "taskAttention",
  // It steps aside for what the others show.
  "newUserTour",
] as const;

export type RenderPlace = (typeof alwaysDrawn)[number] | (typeof drawnWithBootstrap)[number];

const drawings = new Map<RenderPlace, () => void>();

/** Returns the function that takes the drawing out again. */
export function joinRender(place: RenderPlace, draw: () => void): () => void {
  if (drawings.has(place)) throw new Error(`Two regions draw ${place}`);
  drawings.set(place, draw);
  return () => drawings.delete(place);
}

const waitingRegions = new Set<{ isNeeded(): boolean; start(): Promise<void> }>();

/** Keeps a region out of the start: `start` loads it and joins it to the pass, at the first pass that needs it. */
export function startAtFirstUse(isNeeded: () => boolean, start: () => Promise<void>): void {
  waitingRegions.add({ isNeeded, start });
}

function startNeededRegions(): void {
  for (const region of waitingRegions) {
    if (!region.isNeeded()) continue;
    waitingRegions.delete(region);
    region.start().then(render, reportError);
  }
}

export function render(): void {
  for (const place of alwaysDrawn) renderPlace(place);
  if (!state.bootstrap) return;
  startNeededRegions();
  for (const place of drawnWithBootstrap) renderPlace(place);
}

export function renderPlace(place: RenderPlace): void {
  try {
    drawings.get(place)?.();
  } catch (error) {
    // One broken region must not take the rest of the window with it.
    reportError(error);
  }
}
