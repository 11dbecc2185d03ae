import {
  type DesktopPreferences,
  type DesktopPreferencesChange,
  mergeDesktopPreferences,
  normalizeDesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import { setLanguage } from "../../texts/texts.ts";
import { setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { state } from "../state.ts";
import { applyAppearance, resolveAppearance } from "./appearance.ts";

const rememberedKey = "corvanta.preferences";
const systemDarkModeQuery = matchMedia("(prefers-color-scheme: dark)");
const systemReducedMotionQuery = matchMedia("(prefers-reduced-motion: reduce)");

let applied: DesktopPreferences | undefined;
let saved: Promise<void> = Promise.resolve();

/** Shows the preferences of the last run until the host tells the current ones, so that the window doesn't change colour. */
export function startPreferences(): void {
  state.preferences = rememberedPreferences();
  for (const query of [systemDarkModeQuery, systemReducedMotionQuery]) query.addEventListener("change", showAppearance);
}

function rememberedPreferences(): DesktopPreferences {
  try {
    return normalizeDesktopPreferences(JSON.parse(localStorage.getItem(rememberedKey) ?? "null"));
  } catch {
    // Whatever lies there, the host's answer follows at once.
    return state.preferences;
  }
}

export function applyPreferences(): void {
  if (applied === state.preferences) return;
  applied = state.preferences;
  setLanguage(applied.language);
  showAppearance();
  localStorage.setItem(rememberedKey, JSON.stringify(applied));
}

function showAppearance(): void {
  applyAppearance(resolveAppearance(state.preferences, systemDarkModeQuery.matches, systemReducedMotionQuery.matches));
}

/** Shows a choice at once and has the host keep it, one change after the other. */
export function changePreferences(change: DesktopPreferencesChange): Promise<void> {
  state.preferences = mergeDesktopPreferences(state.preferences, change);
  render();
  saved = saved.then(async () => {
    try {
      state.preferences = await corvantaApi.updateDesktopPreferences(change);
    } catch (error) {
      if (state.bootstrap) state.preferences = state.bootstrap.preferences;
      setRuntimeError("Failed to save the preferences", error);
    }
    if (state.bootstrap) state.bootstrap = { ...state.bootstrap, preferences: state.preferences };
    render();
  });
  return saved;
}
