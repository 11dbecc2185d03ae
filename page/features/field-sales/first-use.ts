/*
 * Draws the start screen, whose three buttons bring in customers from a file, from Feishu or as a
 * sample, with the state of the roster's import beneath them.
 */
import { html, type TemplateResult } from "lit-html";
import { icon } from "../../controls/icon.ts";
import type { Roster } from "./customers/roster-tab.ts";
import { t } from "./texts.ts";

/** What the plan tab shows before there is a customer. */
export function firstUse(roster: Roster, openFeishuImport: () => void): TemplateResult {
  const { isImporting, status, hasFailed } = roster;
  // The Feishu button stays usable during a roster import. The status shows only while importing
  // or after a failure, so a finished import leaves no note.
  return html`<div class="field-first-use">
    ${icon("map-pin-plus")}
    <h3>${t("firstUseTitle")}</h3>
    <p>${t("firstUseText")}</p>
    <div>
      <button type="button" class="button primary" ?disabled=${isImporting} @click=${() => roster.chooseFile()}>
        ${t("importCustomers")}
      </button>
      <button type="button" class="button" @click=${openFeishuImport}>${t("importFeishu")}</button>
      <button type="button" class="button" ?disabled=${isImporting} @click=${() => roster.importSample()}>${t("loadSample")}</button>
    </div>
    <p class="field-note" role="status" ?data-failed=${hasFailed}>${isImporting || hasFailed ? status : ""}</p>
  </div>`;
}
