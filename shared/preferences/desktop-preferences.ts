/*
 * Turns whatever was stored into a complete set of preferences and applies partial changes to it.
 * Defaults, loading and merging all pass through normalizeDesktopPreferences, so the ranges and
 * fallbacks are kept in one place. A merge lays the change over the current values, decides
 * whether the code size is customised, and normalizes the result again. The tour record and the
 * context limits are left to normalizers of their own.
 */
import { isRecord } from "../rules.ts";
import { type ModelContextLimit, normalizedModelContextLimits } from "./model-context-limits.ts";
import { type NewUserTourPreferences, normalizeNewUserTourPreferences, type TourOptions } from "./new-user-tour.ts";

export type Language = "zh-CN" | "en-US";
export type Theme = "system" | "dark" | "light";

export interface DesktopPreferences {
  language: Language;
  theme: Theme;
  uiFontSize: number;
  codeFontSize: number;
  /** False while the code size follows the interface size. */
  codeFontSizeCustomized: boolean;
  reduceMotion: boolean;
  newUserTour: NewUserTourPreferences;
  modelContextLimits?: Record<string, ModelContextLimit>;
}

/**
 * Makes members optional at every depth, so that a tour change can name a single nested member.
 */
type Partly<Value> = { [Key in keyof Value]?: Value[Key] extends object ? Partly<Value[Key]> : Value[Key] };

/** A change names only what it changes; the tour record is merged member by member. */
export type DesktopPreferencesChange = Partial<Omit<DesktopPreferences, "newUserTour">> & {
  newUserTour?: Partly<NewUserTourPreferences>;
};

export const uiFontSizeRange = { least: 11, most: 16, normal: 14 } as const;
/**
 * A code size that follows the interface lies between 9 and 14, inside this range, so it needs no
 * clamping.
 */
export const codeFontSizeRange = { least: 8, most: 20, normal: 12 } as const;

export function createDefaultDesktopPreferences(): DesktopPreferences {
  return normalizeDesktopPreferences(undefined);
}

export function normalizeDesktopPreferences(value: unknown, options: TourOptions = {}): DesktopPreferences {
  const stored = isRecord(value) ? value : {};
  const uiFontSize = within(uiFontSizeRange, stored.uiFontSize);
  // Only a stored true counts. Without it a stored code size is dropped, and the interface size,
  // already clamped, less 2 takes its place.
  const codeFontSizeCustomized = stored.codeFontSizeCustomized === true;
  return {
    language: stored.language === "en-US" ? "en-US" : "zh-CN",
    theme: stored.theme === "system" || stored.theme === "light" ? stored.theme : "dark",
    uiFontSize,
    codeFontSize: codeFontSizeCustomized ? within(codeFontSizeRange, stored.codeFontSize) : uiFontSize - 2,
    codeFontSizeCustomized,
    reduceMotion: stored.reduceMotion === true,
    newUserTour: normalizeNewUserTourPreferences(stored.newUserTour, options),
    ...normalizedModelContextLimits(stored.modelContextLimits),
  };
}

export function mergeDesktopPreferences(current: DesktopPreferences, change: DesktopPreferencesChange) {
  // Later members win. An explicit customised flag comes first; otherwise naming a code size sets
  // it, and a change of neither keeps the current flag. Context limits in a change replace the
  // whole record, unlike the tour.
  return normalizeDesktopPreferences({
    ...current,
    ...change,
    codeFontSizeCustomized:
      change.codeFontSizeCustomized ?? (change.codeFontSize !== undefined || current.codeFontSizeCustomized),
    newUserTour: mergeTour(current.newUserTour, change.newUserTour ?? {}),
  });
}

/**
 * The three sections are spread again because the outer spread would replace each as a whole: a
 * change of only the offer status would lose the rest of the replay.
 */
export function mergeTour(current: NewUserTourPreferences, change: Partly<NewUserTourPreferences>) {
  return {
    ...current,
    ...change,
    cloudflare: { ...current.cloudflare, ...change.cloudflare },
    feishu: { ...current.feishu, ...change.feishu },
    replay: { ...current.replay, ...change.replay },
  };
}

/** A number inside the range stays, one outside is brought to the nearer end; a fraction stays one. */
function within(range: { least: number; most: number; normal: number }, value: unknown): number {
  // NaN has to be caught here, since Math.min and Math.max would pass it on. Infinity is clamped
  // like any large number, and a numeric string falls back to the normal size.
  if (typeof value !== "number" || Number.isNaN(value)) return range.normal;
  return Math.min(range.most, Math.max(range.least, value));
}
