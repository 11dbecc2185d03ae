/*
 * Asks before it clears the field-sales data, with the clearing itself handed to the dialog as the
 * work behind its "clear" answer. Any other answer leaves the roster alone.
 */
import { html } from "lit-html";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import type { Roster } from "./roster-tab.ts";
import { t } from "./texts.ts";

export async function clearFieldSalesData(roster: Roster): Promise<void> {
  const { fieldSales } = roster;
  async function run(): Promise<string | undefined> {
    fieldSales.replacing.emit();
    try {
      await fieldSales.api.fsClearData();
    } catch (error) {
      // A returned text means failure; undefined means the data is cleared.
      return t("clearFailed", { reason: errorReason(error) });
    }
  }
  const answer = await askInDialog({
    title: t("clearTitle"),
    text: t("clearText"),
    content: html`<p><strong>${t("clearWarning")}</strong><br />${t("clearDetail")}</p>`,
    signal: fieldSales.page.whileShown(),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "clear", label: t("clear"), busyLabel: t("clearing"), danger: true, run },
    ],
  });
  if (answer !== "clear") return;
  fieldSales.dataRevisionGuard.invalidate();
  // Loading empties the status line first and reports its own failure there, so the success is
  // said afterwards and only on true.
  if (await roster.loadFieldSalesRoster()) roster.say(t("cleared"));
}
