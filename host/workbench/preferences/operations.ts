export { updateDesktopPreferences } from "./update-preferences.ts";
