import { patchElapsedClock } from "../../conversation/turn/patches.ts";
import { OPERATION_CLOCK_TICK_MS } from "../../runtime/constants.ts";
import { joinChrome } from "../chrome/neighbours.ts";
import { joinRender } from "../render.ts";
import { pendingApprovalChanged, threadLeft } from "../signals.ts";
import { state } from "../state.ts";
import { liveTailRefreshThrottle, refreshThreadLiveTailOnly, renderComposerLiveTail } from "./live-tail.ts";
import { renderSubmissionQueueCard } from "./queue/queue-card.ts";
import { handleSessionExecutionControl, submitControlCommand } from "./requests/control-commands.ts";

/** The running turns: join the page once, when it loads. */
export function startTurns(): void {
  joinChrome({ submitControlCommand, handleSessionExecutionControl });
  joinRender("liveTail", renderComposerLiveTail);
  threadLeft.on(liveTailRefreshThrottle.cancel);
  // The queue names the approvals of other threads, whose events draw only the sidebar.
  pendingApprovalChanged.on(renderSubmissionQueueCard);
  setInterval(tickOperationClock, OPERATION_CLOCK_TICK_MS);
}

function tickOperationClock(): void {
  if (state.operationTurnMessageId === null) return;
  patchElapsedClock(state.operationTurnMessageId);
  refreshThreadLiveTailOnly();
}
