/*
 * Works out whether the window is dark from the chosen theme, asking the system only when the
 * theme is "system". The answer isn't stored: each read works it out anew, and `changed` carries
 * it after a system change or a chosen theme.
 */
import type { Appearance } from "../../../desktop/desktop-runtime.ts";
import type { Theme } from "../../../shared/preferences/desktop-preferences.ts";
import { createSignal } from "../../../shared/signal.ts";

export interface WindowAppearance extends Appearance {
  /**
   * Call it once `theme()` returns the new choice, since that is read at once.
   */
  themeChosen(): void;
}

/** How the window looks: as the user has chosen, else as the system does. */
export function createWindowAppearance(system: Appearance, theme: () => Theme): WindowAppearance {
  const changed = createSignal<boolean>();
  const isDark = () => (theme() === "system" ? system.dark : theme() === "dark");
  const announce = () => changed.emit(isDark());
  system.changed.on(announce);
  return {
    get dark() {
      return isDark();
    },
    get highContrast() {
      return system.highContrast;
    },
    changed,
    themeChosen: announce,
  };
}
