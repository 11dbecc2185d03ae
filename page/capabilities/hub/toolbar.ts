/*
 * Draws the bar above the tabs: the tab list, the controls that suit the current tab and the close
 * button. It reads the tab from the hub's view, and its controls write back through the hub, which
 * redraws the bar along with the content.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { tabList } from "../../controls/panels/tabs.ts";
import { searchBox } from "../catalog/search-box.ts";
import { type Hub, hubTabs } from "./hub-state.ts";
import { t } from "./texts.ts";

export function toolbar(hub: Hub): TemplateResult {
  const { tab } = hub.view;
  const options = hubTabs.map((value) => ({ value, label: t(`tab.${value}`) }));
  // The connectors tab gets no search box here. Testing for it also narrows `tab` to the two names
  // that have a search text.
  return html`<header class="capability-hub-toolbar panel-head">
    ${tabList({ name: "hub", label: t("tabs"), value: tab, options, choose: (chosen) => hub.setTab(chosen) })}
    ${tab === "connectors" ? nothing : search(hub, tab)} ${tab === "skills" ? manageButton(hub) : nothing}
    ${tab === "experts" ? favoritesButton(hub) : nothing} ${closeButton(t("backToConversation"), hub.callbacks.onClose)}
  </header>`;
}

function search({ view, change }: Hub, tab: "experts" | "skills"): TemplateResult {
  return searchBox({
    label: t("search"),
    placeholder: t(`search.${tab}`),
    text: view.searchByTab[tab],
    // Replaces one tab's text and copies the other: typing "law" under experts leaves the skills
    // text as it was. The composing flag travels in the same change, so the hub knows to hold back
    // its redraw.
    change: (text, composingSearch) => change({ searchByTab: { ...view.searchByTab, [tab]: text }, composingSearch }),
  });
}

function manageButton({ run, callbacks: { onManageSkills } }: Hub): TemplateResult {
  // The callback is optional. Without it a click does nothing, and no action is marked as busy.
  return html`<button type="button" class="button small" data-hub-manage @click=${() => onManageSkills && run("manage", onManageSkills)}>
    ${icon("adjustments-horizontal")}${t("manage")}
  </button>`;
}

function favoritesButton({ view: { favoritesOnly }, change }: Hub): TemplateResult {
  return html`<button
    type="button"
    class="button small"
    data-hub-favorites
    aria-pressed=${favoritesOnly}
    @click=${() => change({ favoritesOnly: !favoritesOnly })}
  >
    <i class=${favoritesOnly ? "ri-star-fill" : "ri-star-line"} aria-hidden="true"></i>${t("myExperts")}
  </button>`;
}
