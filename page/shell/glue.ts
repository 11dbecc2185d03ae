/*
 * Starts the preferences and registers three regions with the renderer: static texts, error notice
 * and status chip. After that the regions are drawn from the shared state through the callbacks
 * given here.
 */
import { applyPreferences, startPreferences } from "./appearance/preferences.ts";
import { drawErrorNotice, setStatusChip } from "./notices.ts";
import { joinRender } from "./render.ts";
import { state } from "./state.ts";
import { applyStaticI18n } from "./static-texts.ts";
import { isCurrentSessionOperationActive } from "./threads/turn-state.ts";

export function startShell(): void {
  startPreferences();
  // One region for both steps, so that the preferences are applied before the static texts each
  // time.
  joinRender("staticTexts", () => {
    applyPreferences();
    applyStaticI18n();
  });
  joinRender("errorNotice", drawErrorNotice);
  joinRender("statusChip", drawStatusChip);
}

function drawStatusChip(): void {
  const isActive = isCurrentSessionOperationActive();
  // The first match wins. A pending approval without an answer comes before all else and needs no
  // active operation; the three states below it do.
  if (state.pendingApproval && !state.approvalResolution) setStatusChip("Awaiting approval");
  else if (isActive && state.submitting) setStatusChip("Thinking");
  else if (isActive && state.runningCommandId) setStatusChip("Running command");
  // The answer to an approval is under way until its turn ends, whatever the turn does.
  else if (isActive && state.approvalResolution) setStatusChip("Working");
  else setStatusChip("Ready");
}
