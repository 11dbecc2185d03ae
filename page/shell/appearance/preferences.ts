import {
  type DesktopPreferences,
  type DesktopPreferencesChange,
  mergeDesktopPreferences,
  normalizeDesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { readStoredJson, writeStoredJson } from "../../controls/stored-value.ts";
import { setLanguage } from "../../texts/texts.ts";
import { preferencesSaved } from "../signals.ts";
import { debugRendererState } from "../start/diagnostics.ts";
import { state } from "../state.ts";
import { applyAppearance, resolveAppearance } from "./appearance.ts";

const rememberedKey = "corvanta.preferences";
const systemDarkModeQuery = matchMedia("(prefers-color-scheme: dark)");
const systemReducedMotionQuery = matchMedia("(prefers-reduced-motion: reduce)");

const inTurn = createSerialQueue();
let applied: DesktopPreferences | undefined;
/** What the window shows ahead of the host's answer. It never reaches the state. */
let preview: DesktopPreferencesChange | null = null;

/** Shows the preferences of the last run until the host tells the current ones, so that the window doesn't change colour. */
export function startPreferences(): void {
  state.preferences = rememberedPreferences();
  for (const query of [systemDarkModeQuery, systemReducedMotionQuery]) {
    query.addEventListener("change", () => applyAppearancePreferences("system"));
  }
}

function rememberedPreferences(): DesktopPreferences {
  try {
    return normalizeDesktopPreferences(readStoredJson(rememberedKey));
  } catch {
    // Whatever lies there, the host's answer follows at once.
    return state.preferences;
  }
}

export function applyPreferences(source = "preferences"): void {
  if (applied === state.preferences) return;
  applied = state.preferences;
  setLanguage(applied.language);
  applyAppearancePreferences(source);
  writeStoredJson(rememberedKey, applied);
}

/** The stored preferences with what is being previewed. */
export const shownPreferences = (): DesktopPreferences =>
  preview ? mergeDesktopPreferences(state.preferences, preview) : state.preferences;

/** Shows a change without saving it. Returns the function that takes it back, unless a later preview has replaced it. */
export function previewPreferences(change: DesktopPreferencesChange): () => void {
  const own = { ...preview, ...change };
  preview = own;
  applyAppearancePreferences("preview");
  return () => {
    if (preview !== own) return;
    preview = null;
    applyAppearancePreferences("preview-ended");
  };
}

/** `source` only labels the trace. */
function applyAppearancePreferences(source: string): void {
  const preferences = shownPreferences();
  const appearance = resolveAppearance(preferences, systemDarkModeQuery.matches, systemReducedMotionQuery.matches);
  const previous = document.documentElement.dataset.theme ?? null;
  if (previous !== appearance.theme) {
    debugRendererState("appearance-theme", {
      source,
      previous,
      theme: appearance.theme,
      preference: preferences.theme,
    });
  }
  applyAppearance(appearance);
}

/** The one way to save preferences. Changes reach the host in order; a refusal rejects. The caller renders. */
export function persistDesktopPreferences(change: DesktopPreferencesChange): Promise<DesktopPreferences> {
  return inTurn(async () => {
    const preferences = await corvantaApi.updateDesktopPreferences(change);
    state.preferences = preferences;
    if (state.bootstrap) state.bootstrap = { ...state.bootstrap, preferences };
    applyPreferences("preference-save");
    preferencesSaved.emit(preferences);
    return preferences;
  });
}
