import {
  type DesktopPreferences,
  type DesktopPreferencesChange,
  mergeDesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Answers the whole stored record, which takes the place of the page's copy. */
export function updateDesktopPreferences(
  host: CorvantaBackendHost,
  change: DesktopPreferencesChange,
): DesktopPreferences {
  host.preferences = mergeDesktopPreferences(host.preferences, change);
  host.persist();
  return host.preferences;
}
