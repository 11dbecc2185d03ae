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
  const previous = host.preferences;
  const preferences = mergeDesktopPreferences(previous, change);
  host.preferences = preferences;
  try {
    await host.saved();
  } catch (error) {
    // The page takes a refused change back; the next bootstrap must not bring it again.
    if (host.preferences === preferences) host.preferences = previous;
    throw error;
  }
  return preferences;
}
