/*
 * Keeps the main window's place and mode in a JSON file. Loading parses and checks the file, then
 * fits its bounds to the displays present now; saving does the same fitting before it writes.
 * While the window lives, each change restarts a delay before the save, and closing saves at once.
 * Failures go to `report` instead of stopping the window, except that a missing file is no
 * failure.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { Bounds, DesktopWindow, WindowMode } from "../../../desktop/desktop-runtime.ts";
import { isRecord } from "../../../shared/rules.ts";
import { untilFreeSync } from "../../core/storage/until-free.ts";

export interface MainWindowState {
  schemaVersion: 1;
  /** Where the window stands when it is neither maximized nor full screen. */
  bounds: Bounds;
  mode: WindowMode;
}

type Report = (error: unknown) => void;

/**
 * `satisfies` checks the entries against the type, while `unknown[]` lets `includes` take a value
 * that hasn't been checked yet.
 */
const modes: readonly unknown[] = ["normal", "maximized", "fullscreen"] satisfies WindowMode[];

/**
 * `Number.isFinite` is false for strings, NaN and missing values too, so the casts after it hold.
 */
function isValidBounds(value: unknown): value is Bounds {
  return (
    isRecord(value) &&
    [value.x, value.y, value.width, value.height].every(Number.isFinite) &&
    (value.width as number) > 0 &&
    (value.height as number) > 0
  );
}

function parseMainWindowState(value: unknown): MainWindowState | undefined {
  if (!isRecord(value) || value.schemaVersion !== 1) return undefined;
  if (!isValidBounds(value.bounds) || !modes.includes(value.mode)) return undefined;
  // Copied one by one, so that extra keys in the file can't reach the window options, into which
  // the bounds are later spread.
  const { x, y, width, height } = value.bounds;
  return { schemaVersion: 1, bounds: { x, y, width, height }, mode: value.mode as WindowMode };
}

/** Fits bounds to the display that shows most of them; those that no display shows come to the first one's centre. */
export function normalizeBounds(
  bounds: unknown,
  displays: readonly Bounds[],
  minWidth?: number,
  minHeight?: number,
): Bounds | undefined {
  const areas = displays.filter(isValidBounds);
  const [first] = areas;
  // Callers take undefined as nothing to restore or nothing to write.
  if (!isValidBounds(bounds) || !first) return undefined;
  let area = first;
  let overlap = 0;
  for (const candidate of areas) {
    const shown = overlapOf(bounds, candidate);
    // Strictly more is needed, so of two displays with equal shares the earlier one stays chosen.
    if (shown > overlap) [area, overlap] = [candidate, shown];
  }
  // The display has the last word: with a least width of 1260 on an area 1200 wide, the result is
  // 1200.
  const width = Math.min(area.width, Math.max(bounds.width, leastSize(minWidth)));
  const height = Math.min(area.height, Math.max(bounds.height, leastSize(minHeight)));
  if (overlap === 0) {
    const centre = (start: number, room: number, size: number) => Math.round(start + (room - size) / 2);
    return { x: centre(area.x, area.width, width), y: centre(area.y, area.height, height), width, height };
  }
  // `most` can't fall below `least`, since the size was cut to the area first. For a width of 1300
  // on an area that starts at 1440 and is 2560 wide, x may lie between 1440 and 2700.
  const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));
  return {
    x: clamp(bounds.x, area.x, area.x + area.width - width),
    y: clamp(bounds.y, area.y, area.y + area.height - height),
    width,
    height,
  };
}

function leastSize(given: number | undefined): number {
  return given !== undefined && Number.isFinite(given) && given > 0 ? given : 1;
}

function overlapOf(a: Bounds, b: Bounds): number {
  // The length that two spans share on one axis. Without the floor at 0, two negative lengths
  // would multiply to a positive area for displays that lie apart on both axes.
  const shared = (start: number, size: number, otherStart: number, otherSize: number) =>
    Math.max(0, Math.min(start + size, otherStart + otherSize) - Math.max(start, otherStart));
  return shared(a.x, a.width, b.x, b.width) * shared(a.y, a.height, b.y, b.height);
}

export function loadMainWindowState(
  file: string,
  displays: readonly Bounds[],
  minWidth: number,
  minHeight: number,
  report: Report,
): MainWindowState | undefined {
  try {
    const state = parseMainWindowState(JSON.parse(readFileSync(file, "utf8")));
    const bounds = state && normalizeBounds(state.bounds, displays, minWidth, minHeight);
    return bounds && { ...state, bounds };
  } catch (error) {
    // Before the first save there is no file, so that case isn't reported.
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") report(error);
    return undefined;
  }
}

/** Synchronous, since the last state is written while the application is already on its way out. */
export function writeMainWindowState(file: string, state: MainWindowState): void {
  // Stands beside the target, so the rename stays within one folder and a write that breaks off
  // leaves the previous state untouched.
  const temporary = `${file}.tmp`;
  mkdirSync(dirname(file), { recursive: true });
  try {
    writeFileSync(temporary, JSON.stringify(state));
    untilFreeSync(() => renameSync(temporary, file));
  } catch (error) {
    try {
      rmSync(temporary, { force: true });
    } catch {
      // The failed write is what the caller has to hear of.
    }
    throw error;
  }
}

export interface StatePersistenceOptions {
  file: string;
  window: Pick<
    DesktopWindow,
    "normalBounds" | "mode" | "isMinimized" | "resized" | "moved" | "modeChanged" | "closing"
  >;
  displays(): readonly Bounds[];
  minWidth: number;
  minHeight: number;
  debounceMs?: number;
  report: Report;
}

/** Remembers the window's place: a moment after it last moved, and at once when it closes. */
export function createMainWindowStatePersistence(options: StatePersistenceOptions): { dispose(): void } {
  const { file, window, minWidth, minHeight, debounceMs = 250, report } = options;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let disposed = false;

  const save = () => {
    if (disposed) return;
    try {
      const bounds = normalizeBounds(window.normalBounds, options.displays(), minWidth, minHeight);
      // For a maximized or full-screen window the normal bounds are stored along with the mode, so
      // both can be restored.
      if (bounds) writeMainWindowState(file, { schemaVersion: 1, bounds, mode: window.mode });
    } catch (error) {
      // `save` also runs from a timer, where a thrown error would have no caller to catch it.
      report(error);
    }
  };
  const saveSoon = () => {
    // No new save is scheduled while minimized, but one that is already waiting still runs.
    if (disposed || window.isMinimized) return;
    clearTimeout(timer);
    timer = setTimeout(save, debounceMs);
  };
  const leave = [
    window.resized.on(saveSoon),
    window.moved.on(saveSoon),
    window.modeChanged.on(saveSoon),
    window.closing.on(() => {
      // A save still waiting would only repeat the one made here.
      clearTimeout(timer);
      save();
    }),
  ];
  return {
    dispose() {
      disposed = true;
      clearTimeout(timer);
      for (const stop of leave) stop();
    },
  };
}
