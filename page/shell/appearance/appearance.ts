/*
 * Works out theme, font sizes and motion from the preferences and the system's settings, then
 * writes them to the root element as attributes and custom properties. The first step touches no
 * DOM and the second decides nothing.
 */
import {
  codeFontSizeRange,
  type DesktopPreferences,
  uiFontSizeRange,
} from "../../../shared/preferences/desktop-preferences.ts";

export interface Appearance {
  theme: "light" | "dark";
  uiFontSize: number;
  codeFontSize: number;
  reduceMotion: boolean;
}

type Preferences = Pick<
  DesktopPreferences,
  "theme" | "uiFontSize" | "codeFontSize" | "codeFontSizeCustomized" | "reduceMotion"
>;

/** What the user's choices come to on a system with these settings. */
export function resolveAppearance(
  preferences: Preferences,
  systemDark: boolean,
  systemReducedMotion = false,
): Appearance {
  const { theme, codeFontSize, codeFontSizeCustomized, reduceMotion } = preferences;
  const uiFontSize = within(uiFontSizeRange, preferences.uiFontSize, uiFontSizeRange.normal);
  // Unless customized, the code font is 2 smaller than the interface font: 14 gives 12, if the
  // range allows it. This size also stands in for a customized one that isn't a finite number.
  const linked = within(codeFontSizeRange, uiFontSize - 2, codeFontSizeRange.normal);
  return {
    theme: theme === "light" || (theme === "system" && !systemDark) ? "light" : "dark",
    uiFontSize,
    codeFontSize: codeFontSizeCustomized === true ? within(codeFontSizeRange, codeFontSize, linked) : linked,
    reduceMotion: reduceMotion === true || systemReducedMotion,
  };
}

function within({ least, most }: { least: number; most: number }, size: number, otherwise: number): number {
  // NaN, infinities and undefined take the fallback rather than a bound; finite sizes are clamped
  // to the range.
  return Number.isFinite(size) ? Math.min(most, Math.max(least, size)) : otherwise;
}

export function applyAppearance(appearance: Appearance, root = document.documentElement): void {
  root.dataset.theme = appearance.theme;
  root.style.setProperty("--ui-font-size", `${appearance.uiFontSize}px`);
  root.style.setProperty("--code-font-size", `${appearance.codeFontSize}px`);
  root.toggleAttribute("data-reduce-motion", appearance.reduceMotion);
}
