export { claimRequest } from "./cut-off-requests.ts";
export { claimSideEffect, settleSideEffect } from "./ledger.ts";
