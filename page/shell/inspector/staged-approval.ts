import { openApprovalView } from "../../approvals/glue.ts";
import { setActiveView } from "../chrome/views.ts";
import { state } from "../state.ts";

/** Approvals are answered in the conversation: leads there when what the user just asked for waits for one. */
export function showStagedApproval(): void {
  if (!state.pendingApproval || state.activeView !== "repository") return;
  setActiveView("workbench");
  openApprovalView(state.pendingApproval);
}
