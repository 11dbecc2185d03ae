import {
  createDefaultDesktopPreferences,
  type DesktopPreferences,
} from "../../../shared/preferences/desktop-preferences.ts";

/** What the workbench document keeps, beside the state that the sessions bring. */
export interface WorkbenchState {
  preferences: DesktopPreferences;
}

export function createWorkbenchState(): WorkbenchState {
  return { preferences: createDefaultDesktopPreferences() };
}
