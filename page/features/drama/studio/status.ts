// The line over the foot of the studio that tells how an action went. A screen may have a line of its own for its work.
import { html, nothing, render, type TemplateResult } from "lit-html";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { dramaAuthoringErrorMessage, isDramaCreditInsufficient } from "../error-text.ts";
import { dramaAction } from "../look/action.ts";
import { showDramaBillingRecovery } from "./billing-notice.ts";
import { t } from "./texts.ts";
import type { DramaWorkspace } from "./workspace.ts";

/** Shows a text, or the reason of a failure; an empty text takes the line away. */
export function status(workspace: DramaWorkspace, message: unknown): void {
  const isNews = typeof message === "string";
  const text = isNews ? message : dramaAuthoringErrorMessage(message);
  show(workspace, text && html`<span>${text}</span>`, isNews);
}

/** Tells that a paid step can't be ordered, and offers to read the balance anew. */
export function creditRecovery(workspace: DramaWorkspace, message: string): void {
  const { videoBilling } = workspace;
  const notice = document.createElement("div");
  showDramaBillingRecovery(notice, {
    message,
    async onRefresh() {
      await videoBilling.refresh();
      return videoBilling.balanceLabel();
    },
  });
  show(workspace, html`${notice}`);
}

export function showFailure(workspace: DramaWorkspace, error: unknown): void {
  const text = dramaAuthoringErrorMessage(error);
  const concernsAccount = isDramaCreditInsufficient(error) || /Velmora|HTTP 402/.test(`${text} ${errorMessage(error)}`);
  if (concernsAccount) creditRecovery(workspace, text);
  else status(workspace, error);
}

/** `passes`: it goes away by itself. */
function show(workspace: DramaWorkspace, content: TemplateResult | "", passes = false): void {
  const { statusLine } = workspace;
  const dismiss = () => status(workspace, "");
  const button = dramaAction({ label: t("dismiss"), icon: "x", kind: "quiet", iconOnly: true, run: dismiss });
  render(content ? html`${content}${button}` : nothing, statusLine);
  // The time begins anew with each text.
  statusLine.removeAttribute("data-passes");
  void statusLine.offsetWidth;
  statusLine.toggleAttribute("data-passes", passes);
}
