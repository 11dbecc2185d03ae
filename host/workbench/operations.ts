export { buildPersistedState } from "./document/persisted-state.ts";
export { buildWelcomeSession } from "./document/welcome-session.ts";
export { dispose } from "./host-disposal.ts";
export { applyState } from "./restore/apply-state.ts";
export { hydrate } from "./restore/hydrate.ts";
export { persist, persistAsync, schedulePersist } from "./saving/save.ts";
