import { html, nothing, render } from "lit-html";
import { segmentedChoice } from "../../controls/choice.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { type PanelHead, panelHead } from "../../controls/panels/panel-head.ts";
import { tabList } from "../../controls/panels/tabs.ts";
import { defineTexts } from "../../texts/texts.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { loadOnce } from "./load-once.ts";
import { createPresence, type Presence } from "./presence.ts";
import "./tab-frame.css";

const t = defineTexts({
  failed: { "zh-CN": "无法打开“{name}”：{reason}", "en-US": "Couldn't open {name}: {reason}" },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
});

/** A tab is written like a panel without a head. `tools` is its own place in the frame's head, shown with the tab. */
export interface TabModule {
  mount(root: HTMLElement, page: PanelServices, tools: HTMLElement): Panel;
}

export interface FrameTab {
  label(): string;
  /** Drawn after the label of a tab: a count of unread results, for one. */
  badge?(): unknown;
  load(): Promise<TabModule>;
}

export interface TabFrameOptions<Tabs, Tab = keyof Tabs> {
  /** Unique in the page; the ids of tabs and views begin with it. */
  name: string;
  /** "modes" shows a radio group instead of tabs, for two workbenches of equal rank. */
  switcher?: "tabs" | "modes";
  /** The first is shown first. */
  tabs: Tabs;
  /** Its `tools` are those of all tabs. */
  head(tab: Tab): Omit<PanelHead, "switcher">;
}

type ViewOf<Tab extends FrameTab> = ReturnType<Awaited<ReturnType<Tab["load"]>>["mount"]>;

export interface TabFrame<Tabs extends Record<string, FrameTab>> extends Panel {
  current(): keyof Tabs;
  /** Chooses a tab and resolves to its controller; to undefined if it failed to load, or the user chose another or stayed. */
  open<Tab extends keyof Tabs>(tab: Tab): Promise<ViewOf<Tabs[Tab]> | undefined>;
  /** Resolves to a tab's controller without choosing the tab. Rejects if it fails to load. */
  load<Tab extends keyof Tabs>(tab: Tab): Promise<ViewOf<Tabs[Tab]>>;
}

/**
 * A panel whose tabs are features of their own under one head; return it from the panel's `mount`. Each tab is loaded
 * when it is first chosen and then stays mounted. Its `show`, `hide`, `whileShown`, `poll` and `vetoLeaving` follow the tab.
 */
export function mountTabFrame<Tabs extends Record<string, FrameTab>>(
  root: HTMLElement,
  page: PanelServices,
  { name, switcher = "tabs", tabs, head }: TabFrameOptions<Tabs>,
): TabFrame<Tabs> {
  const places = new Map(Object.keys(tabs).map((tab) => [tab, createPlace(name, tab, switcher)]));
  const choices = createLatestOnlyGuard();
  let current = Object.keys(tabs)[0]!;
  /** The current tab, once it has loaded. */
  let presence: Presence | undefined;
  let failure: string | undefined;
  let isShown = false;

  const mounted = loadOnce(async (tab: string) => {
    const module = await tabs[tab]!.load();
    const { view, tools } = places.get(tab)!;
    return createPresence((own) => module.mount(view, { ...page, ...own }, tools));
  });

  async function open(tab: string): Promise<Panel | undefined> {
    if (tab !== current) {
      const mayGo = presence?.mayLeave() ?? true;
      // Drawing takes back the mark that a radio button has set by itself.
      if (mayGo !== true && !(await mayGo)) return void draw();
      presence?.hide();
      presence = undefined;
      current = tab;
    }
    const isLatest = choices.begin();
    failure = undefined;
    draw();
    try {
      const loaded = await mounted(tab);
      if (tab !== current) return;
      presence = loaded;
      if (isShown) loaded.show();
      return loaded.view;
    } catch (error) {
      if (isLatest()) failure = page.reportError("Failed to open the panel", error);
    } finally {
      draw();
    }
  }

  function drawSwitcher(label: string): unknown {
    const entries = Object.entries(tabs);
    const choice = { label, value: current, choose: open };
    if (switcher === "modes") {
      return segmentedChoice({ ...choice, options: entries.map(([value, tab]) => ({ value, label: tab.label() })) });
    }
    const options = entries.map(([value, tab]) => ({ value, label: html`${tab.label()}${tab.badge?.()}` }));
    return tabList({ ...choice, name, options });
  }

  function drawFailure(reason: string): unknown {
    const text = t("failed", { name: tabs[current]!.label(), reason });
    return emptyState("ti ti-alert-circle", text, { label: t("retry"), run: () => open(current) });
  }

  function draw(): void {
    for (const [tab, { view, tools }] of places) {
      view.hidden = tools.hidden = tab !== current || failure !== undefined;
    }
    const { tools: sharedTools, ...rest } = head(current);
    const all = [...places.values()];
    const tools = html`${all.map((place) => place.tools)}${sharedTools}`;
    render(
      html`${panelHead({ ...rest, switcher: drawSwitcher(rest.title), tools })} ${all.map((place) => place.view)}
      ${failure === undefined ? nothing : drawFailure(failure)}`,
      root,
    );
    if (isShown) presence?.view.render();
  }

  page.vetoLeaving(() => presence?.mayLeave() ?? true);
  return {
    render: draw,
    show() {
      isShown = true;
      void open(current);
    },
    hide() {
      isShown = false;
      presence?.hide();
    },
    current: () => current,
    open,
    load: async (tab: string) => (await mounted(tab)).view,
  } as TabFrame<Tabs>;
}

function createPlace(name: string, tab: string, switcher: "tabs" | "modes") {
  const view = Object.assign(document.createElement("div"), { id: `${name}-${tab}`, className: "tab-frame-view" });
  if (switcher === "tabs") {
    view.role = "tabpanel";
    view.setAttribute("aria-labelledby", `${name}-tab-${tab}`);
  }
  return { view, tools: Object.assign(document.createElement("div"), { className: "tab-frame-tools" }) };
}
