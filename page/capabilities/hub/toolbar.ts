import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { closeButton } from "../../controls/panels/panel-head.ts";
import { searchBox } from "../catalog/search-box.ts";
import { type Hub, type HubTab, hubTabs } from "./hub-state.ts";
import { t } from "./texts.ts";

export function toolbar(hub: Hub): TemplateResult {
  const { tab } = hub.view;
  return html`<header class="capability-hub-toolbar panel-head">
    <div role="tablist" aria-label=${t("tabs")} @keydown=${(event: KeyboardEvent) => walkTabs(hub, event)}>
      ${hubTabs.map((one) => tabButton(hub, one))}
    </div>
    ${tab === "connectors" ? nothing : search(hub, tab)} ${tab === "skills" ? manageButton(hub) : nothing}
    ${tab === "experts" ? favoritesButton(hub) : nothing} ${closeButton(t("backToConversation"), hub.callbacks.onClose)}
  </header>`;
}

function tabButton(hub: Hub, tab: HubTab): TemplateResult {
  const isShown = tab === hub.view.tab;
  return html`<button
    type="button"
    role="tab"
    data-hub-tab=${tab}
    aria-selected=${isShown}
    tabindex=${isShown ? 0 : -1}
    @click=${() => hub.setTab(tab)}
  >
    ${t(`tab.${tab}`)}
  </button>`;
}

function walkTabs(hub: Hub, event: KeyboardEvent): void {
  const current = hubTabs.indexOf(hub.view.tab);
  const target = { ArrowRight: current + 1, ArrowLeft: current - 1, Home: 0, End: -1 }[event.key];
  if (target === undefined || event.isComposing) return;
  event.preventDefault();
  const tab = hubTabs.at(target % hubTabs.length)!;
  hub.setTab(tab);
  (event.currentTarget as Element).querySelector<HTMLElement>(`[data-hub-tab="${tab}"]`)?.focus();
}

function search({ view, change }: Hub, tab: "experts" | "skills"): TemplateResult {
  return searchBox({
    label: t("search"),
    placeholder: t(`search.${tab}`),
    text: view.searchByTab[tab],
    change: (text, composingSearch) => change({ searchByTab: { ...view.searchByTab, [tab]: text }, composingSearch }),
  });
}

function manageButton({ run, callbacks: { onManageSkills } }: Hub): TemplateResult {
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
