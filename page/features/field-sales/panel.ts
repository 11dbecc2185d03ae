/*
 * Puts the field sales panel together: four tabs, a head with a summary, and one frame for maps
 * that the plan and the customer map share. The tabs' objects ask for a redraw through
 * `fieldSales`, and `draw` renders the frame and then the active tab. Choosing a tab draws it at
 * once and then activates it, which loads its data. Closing the maps, following a changed key and
 * passing on the theme happen here, because they concern both maps.
 */
import { html, nothing, render } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { tabList, tabView } from "../../controls/panels/tabs.ts";
import { currentLanguage } from "../../texts/texts.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { Roster } from "./customers/roster-tab.ts";
import { createPlanImport } from "./feishu-import/import-into-plans.ts";
import { FieldSales, type FieldSalesTab } from "./field-sales.ts";
import { firstUse } from "./first-use.ts";
import { panelHeadOf, tabsOf } from "./frame.ts";
import { createMapLoader } from "./map/load-sdk.ts";
import { resolveAmapRuntimeConfig } from "./map/map-keys.ts";
import type { MapState } from "./map/map-place.ts";
import { CustomerMap } from "./map/map-tab.ts";
import { createFieldSalesPlanController } from "./plan/plan-tab.ts";
import { VisitPlans } from "./plan/visit-plans.ts";
import { SettingsTab } from "./settings/settings-tab.ts";
import { renderWorkbenchSummary } from "./summary-strip.ts";
import { t } from "./texts.ts";
import "./panel.css";

export interface FieldSalesPanel extends Panel {
  /** Puts the focus where the user left the agenda for this panel. */
  focusMode(): void;
}

export function mount(root: HTMLElement, page: PanelServices): FieldSalesPanel {
  const maps = createMapLoader();
  // Both functions are hoisted, but they read `contents`, which is assigned further down. They may
  // be called only after that, or they throw.
  const fieldSales = new FieldSales(page, maps, draw, setActiveFieldSalesTab);
  const plans = new VisitPlans(fieldSales);
  const customerMap = new CustomerMap(fieldSales, (data) => fieldSales.applyFieldSalesData(data));
  const settings = new SettingsTab(fieldSales);
  const roster = new Roster(fieldSales, () => fieldSales.hasCustomers && void plans.activate());
  const openFeishuImport = createPlanImport(plans);
  const planTab = createFieldSalesPlanController(plans, openFeishuImport);
  root.classList.add("field-sales");

  // Each tab has a lasting element, a way to draw into it and a way to load its data. The plan is
  // activated only when there are customers.
  const contents: Record<FieldSalesTab, { dom: HTMLElement; render(): void; activate(): unknown }> = {
    plan: { dom: planTab.dom, render: planTab.render, activate: () => fieldSales.hasCustomers && plans.activate() },
    roster: { dom: roster.dom, render: () => roster.render(), activate: () => roster.loadFieldSalesRoster() },
    map: { dom: customerMap.dom, render: () => customerMap.render(), activate: () => customerMap.activate() },
    settings: { dom: settings.dom, render: () => settings.render(), activate: () => settings.loadFieldSalesSettings() },
  };

  // Draws before loading, so the tab changes at once and doesn't wait for the data.
  function setActiveFieldSalesTab(tab: FieldSalesTab): void {
    fieldSales.tab = tab;
    draw();
    void contents[tab].activate();
  }

  function draw(): void {
    const { tab } = fieldSales;
    const tabs = tabsOf(tab, setActiveFieldSalesTab);
    // Data that isn't read yet gives undefined, not 0, so the first-use page doesn't flash up
    // while loading.
    const isFirstUse = fieldSales.data?.totals.accounts === 0;
    const withoutCustomers = isFirstUse ? firstUse(roster, openFeishuImport) : nothing;
    const contentOf = (own: FieldSalesTab) =>
      own === "plan" && !fieldSales.hasCustomers ? withoutCustomers : contents[own].dom;
    // The guard builds the summary anew only when the data object, the tab or the language
    // changes, so data must be replaced, not altered in place.
    render(
      html`${panelHeadOf(page, () => void refreshActiveFieldSalesView())}
        <div class="field-head">${tabList(tabs)} ${guard([fieldSales.data, tab, currentLanguage()], () => renderWorkbenchSummary(fieldSales))}</div>
        ${Object.keys(contents).map((own) => tabView(tabs, own as FieldSalesTab, contentOf(own as FieldSalesTab)))}
        ${maps.dom}`,
      root,
    );
    // Only the active tab is drawn; the others catch up when they are chosen.
    contents[tab].render();
    const hasPlanMap = tab === "plan" && fieldSales.hasCustomers && plans.isMapShown;
    // At most one map shows at a time, and null stands for neither.
    void maps.show(hasPlanMap ? "plan" : tab === "map" && customerMap.isShown ? "customers" : null);
  }

  /** Reads everything again, and draws the shown tab anew. */
  async function refreshActiveFieldSalesView(): Promise<void> {
    if (await fieldSales.refreshFieldSalesSummary()) await contents[fieldSales.tab].activate();
  }

  // Both maps are given up before the frame is unloaded, since their last calls still go to it.
  function closeMaps(state?: MapState): void {
    customerMap.destroy(state);
    plans.destroy(state);
    maps.unload();
  }

  /** The map's script keeps its key, so another key needs another frame. */
  async function followKeys(): Promise<void> {
    const loadedKey = maps.loadedAmapKey();
    // No script is loaded, so there is no key to outgrow.
    if (loadedKey === undefined) return;
    const { config } = await resolveAmapRuntimeConfig(page.api, await page.api.fsGetConfig());
    if (config.amapJsApiKey !== loadedKey) closeMaps();
  }

  // Reads that began before are made invalid first, so they can't bring old data back. The keys
  // are compared before the plan is activated, so that it doesn't go on with a map under an old
  // key. If the settings can't be read, that is only logged and the panel still opens.
  async function openFieldSalesPanel(): Promise<void> {
    fieldSales.data = undefined;
    fieldSales.dataRevisionGuard.invalidate();
    setActiveFieldSalesTab("plan");
    await followKeys().catch((error) => console.warn("[field-sales] 读取地图配置失败", error));
    await activateFieldSalesPlanWhenReady();
  }

  async function activateFieldSalesPlanWhenReady(): Promise<void> {
    // The user may have changed tabs during the read, and then the plan isn't activated.
    if ((await fieldSales.refreshFieldSalesSummary()) && fieldSales.tab === "plan") await contents.plan.activate();
  }

  maps.added.on((siteId) => {
    // A site that isn't among the plan's present candidates is ignored.
    if (plans.candidates.places.some((place) => place.siteId === siteId)) void plans.addSites([siteId]);
  });
  // Both maps show the reason with a retry button, which opens a new map.
  maps.lost.on(() => closeMaps({ kind: "failed", reason: t("mapClosed"), needsKeys: false }));
  function syncMapTheme(): void {
    customerMap.syncTheme();
    plans.syncTheme();
  }
  // Watches the attribute that `currentTheme` reads, so open maps change their style along with
  // the window.
  new MutationObserver(syncMapTheme).observe(document.documentElement, { attributeFilter: ["data-theme"] });

  return {
    render: draw,
    show: () => void openFieldSalesPanel(),
    focusMode: () => root.querySelector<HTMLElement>(".panel-head .segments :checked")?.focus(),
  };
}
