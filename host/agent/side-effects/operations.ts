export { claimSideEffect, settleSideEffect } from "./ledger.ts";
