import { html, type TemplateResult } from "lit-html";
import { statusText } from "./status-texts.ts";
import type { Workspace } from "./workspace.ts";

/** Each tab shows it where the user acts. The window's error banner lies behind the panel, so the reason is shown here too. */
export function statusLine({ status, failureReason }: Workspace): TemplateResult {
  return html`<p class="knowledge-status" role="status" ?data-failed=${failureReason !== null}>
    ${statusText(...status)} ${failureReason}
  </p>`;
}
