import {
  type DesktopPreferences,
  type DesktopPreferencesChange,
  mergeDesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Returns the whole stored record, which takes the place of the page's copy. */
export async function updateDesktopPreferences(
  host: CorvantaBackendHost,
  change: DesktopPreferencesChange,
): Promise<DesktopPreferences> {
  host.preferences = mergeDesktopPreferences(host.preferences, change);
  const { preferences } = host;
  await host.saved();
  return preferences;
}
