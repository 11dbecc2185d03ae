export { dispose } from "./disposal.ts";
export { buildPersistedState } from "./document/persisted-state.ts";
export { buildWelcomeSession } from "./document/welcome-session.ts";
export { updateDesktopPreferences } from "./preferences/update-preferences.ts";
export { applyState } from "./restore/apply-state.ts";
export { hydrate } from "./restore/hydrate.ts";
export { afterSave, persist, persistAsync, persistWithNext, saved, schedulePersist } from "./saving/save.ts";
