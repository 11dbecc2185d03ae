// A narrow window has no room beside the list, so a document's details open over it.

import { html, type TemplateResult } from "lit-html";
import { wrapTabKey } from "../../../controls/floating/modal.ts";
import type { Workspace } from "../workspace.ts";
import { t } from "./texts.ts";

const sheetOf = ({ root }: Workspace) => root.querySelector<HTMLDialogElement>(".knowledge-sheet");

/** The browser moves the focus into the sheet, and back to the row when it closes. */
export const openDetailSheet = (workspace: Workspace): void => sheetOf(workspace)?.showModal();

export const closeLlmWikiMobileDetail = (workspace: Workspace): void => sheetOf(workspace)?.close();

export function detailSheet(workspace: Workspace, detail: TemplateResult): TemplateResult {
  return html`<dialog class="dialog knowledge-sheet" closedby="any" aria-label=${t("details")} @keydown=${wrapTabKey}>
    <button type="button" class="button quiet small" autofocus @click=${() => closeLlmWikiMobileDetail(workspace)}>${t("close")}</button>
    ${detail}
  </dialog>`;
}
