/*
 * Builds the two parts around the content of the panel: the description of its tabs, and its head
 * with the switch to the agenda and the buttons. Neither part keeps any state; the chosen tab and
 * the actions are handed in by the caller.
 */
import { html, type TemplateResult } from "lit-html";
import { segmentedChoice } from "../../controls/choice.ts";
import { icon } from "../../controls/icon.ts";
import { panelHead } from "../../controls/panels/panel-head.ts";
import type { Tabs } from "../../controls/panels/tabs.ts";
import type { PanelServices } from "../panel.ts";
import type { FieldSalesTab } from "./field-sales.ts";
import { t } from "./texts.ts";

/**
 * The tabs appear in this order, and each name also serves as the key of its label.
 */
const tabs: readonly FieldSalesTab[] = ["plan", "roster", "map", "settings"];

export const tabsOf = (value: FieldSalesTab, choose: (tab: FieldSalesTab) => void): Tabs<FieldSalesTab> => ({
  name: "field-sales",
  label: t("tabs"),
  value,
  options: tabs.map((tab) => ({ value: tab, label: t(tab) })),
  choose,
});

export function panelHeadOf(page: PanelServices, refresh: () => void): TemplateResult {
  // Opening may yield nothing, in which case there is no focus mode to enter.
  const openAgenda = async () => (await page.open("plugin-field-sales"))?.focusMode();
  // The switch stands fixed at "field", so any choice made in it opens the agenda.
  const modes = [
    { value: "agenda", label: t("agenda") },
    { value: "field", label: t("field") },
  ];
  // The same tools as the agenda has behind its switch, so that the switch stays under the pointer.
  return panelHead({
    title: t("title"),
    subtitle: t("subtitle"),
    icon: "map-pin",
    helpPage: "fieldSales",
    tools: html`${segmentedChoice({ label: t("mode"), value: "field", options: modes, choose: () => void openAgenda() })}
      <button type="button" class="icon-button small" aria-label=${t("refresh")} data-tooltip=${t("refresh")} @click=${refresh}>
        ${icon("refresh")}
      </button>
      <button type="button" class="icon-button small" aria-label=${t("back")} data-tooltip=${t("back")} @click=${page.back}>
        ${icon("arrow-left")}
      </button>`,
    close: page.close,
  });
}
