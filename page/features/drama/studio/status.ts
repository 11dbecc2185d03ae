// The one line below the studio's head that tells how an action went.
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { dramaAuthoringErrorMessage, isDramaCreditInsufficient } from "../error-text.ts";
import { showDramaBillingRecovery } from "./billing-notice.ts";
import type { DramaWorkspace } from "./workspace.ts";

/** Shows a text, or the reason of a failure; an empty text clears the line. */
export function status(workspace: DramaWorkspace, message: unknown): void {
  workspace.statusLine.replaceChildren(typeof message === "string" ? message : dramaAuthoringErrorMessage(message));
}

/** Tells that a paid step can't be ordered, and offers to read the balance anew. */
export function creditRecovery(workspace: DramaWorkspace, message: string): void {
  const { statusLine, videoBilling } = workspace;
  statusLine.replaceChildren();
  showDramaBillingRecovery(statusLine, {
    message,
    async onRefresh() {
      await videoBilling.refresh();
      return videoBilling.balanceLabel();
    },
  });
}

export function showFailure(workspace: DramaWorkspace, error: unknown): void {
  const text = dramaAuthoringErrorMessage(error);
  const concernsAccount = isDramaCreditInsufficient(error) || /Velmora|HTTP 402/.test(`${text} ${errorMessage(error)}`);
  if (concernsAccount) creditRecovery(workspace, text);
  else status(workspace, text);
}
