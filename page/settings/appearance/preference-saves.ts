import type { DesktopPreferencesChange, Language } from "../../../shared/preferences/desktop-preferences.ts";
import { persistDesktopPreferences, previewPreferences } from "../../shell/appearance/preferences.ts";
import type { SettingsPage } from "../settings-page.ts";
import { t } from "./texts.ts";

/** Shows a change at once; it springs back when the host refuses it. */
export async function saveDesktopPreferences(page: SettingsPage, change: DesktopPreferencesChange): Promise<void> {
  const endPreview = previewPreferences(change);
  page.render();
  try {
    await persistDesktopPreferences(change);
    page.state.settingsSaveStatus = t("saved");
    page.clearRuntimeError();
  } catch (error) {
    page.setRuntimeError("Failed to save desktop preferences", error);
  }
  endPreview();
  page.render();
}

export async function saveLanguage(page: SettingsPage, language: Language): Promise<void> {
  try {
    await persistDesktopPreferences({ language });
    page.state.settingsSaveStatus = t("saved.language");
    page.clearRuntimeError();
    page.render();
    // Some of the host's records are written in the user's language.
    await page.refreshWorkbench();
  } catch (error) {
    page.setRuntimeError("Failed to save language preference", error);
  }
  page.render();
}
