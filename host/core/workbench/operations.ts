export { dispose } from "./host-disposal.ts";
export { hydrate, persist } from "./persisted-state.ts";
