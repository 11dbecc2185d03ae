/*
 * Draws the whole settings surface from the page's state: the grouped tabs, the chosen section and
 * the last error. Clicks change page.state first and then call page.render(), so no choice is kept
 * in this module. sections() is asked anew in each drawing, both for the tabs and for the content,
 * so a section can appear or vanish between two drawings.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { SettingsSection } from "../../shell/state/chrome.ts";
import { translated } from "../../texts/fixed-texts.ts";
import type { SettingsPage } from "../settings-page.ts";
import { keepFocusInside } from "./keep-focus.ts";
import { iconButton } from "./layout.ts";
import { type SettingsTab, settingsGroups } from "./sections.ts";
import { t } from "./texts.ts";

export interface SettingsViewOptions {
  page: SettingsPage;
  /** A section that is missing has no tab. */
  sections(): Record<SettingsSection, (() => unknown) | undefined>;
  close(): void;
}

/** The settings: their tabs at the left, and the one section that is chosen. */
export function createSettingsView(
  root: HTMLElement,
  { page, sections, close }: SettingsViewOptions,
): { render(): void } {
  const { state } = page;
  const restoreFocus = keepFocusInside(root);

  function render(): void {
    const section = state.settingsSection;
    // keyed() throws away the old section's elements when the section changes, so typed text and
    // focus don't pass from one section to the next.
    draw(
      html`<header class="surface-head">
          <h2>${t("title")}</h2>
          <p class="aside">${t("lead")}</p>
          ${iconButton(t("close"), "ti ti-x", close)}
        </header>
        <nav class="surface-list" aria-label=${t("settings")}>${settingsGroups.map(group)}</nav>
        <div class="settings-main">
          ${keyed(section, html`<div class="settings-page" data-settings-group=${section}>${sections()[section]?.()}</div>`)}
          ${failure()}
        </div>`,
      root,
    );
    // Must follow draw(): it is the drawing that disables or removes the focused control, and the
    // check looks for a focus that is already lost.
    restoreFocus();
  }

  function group({ name, tabs }: (typeof settingsGroups)[number]): TemplateResult | typeof nothing {
    const shown = tabs.filter(isOffered);
    // The advanced group holds just the developer tab, so outside a development profile its
    // heading goes too.
    if (shown.length === 0) return nothing;
    return html`<details open>
      <summary>${t(`group.${name}`)}<i class="ti ti-chevron-down" aria-hidden="true"></i></summary>
      ${shown.map(tab)}
    </details>`;
  }

  function isOffered({ target, forDevelopers }: SettingsTab): boolean {
    // While shellInfo is missing this is false, so these tabs stay hidden until the profile is
    // known.
    if (forDevelopers) return state.shellInfo?.developmentProfile === true;
    return target === "help" || sections()[target] !== undefined;
  }

  function tab({ target, icon }: SettingsTab): TemplateResult {
    const content = html`<i class=${icon} aria-hidden="true"></i>${t(`tab.${target}`)}`;
    if (target === "help")
      return html`<button type="button" class="list-row" data-documentation-page="faq">${content}</button>`;
    const choose = () => {
      state.settingsSection = target;
      // The status tells of a save in the section being left, and would otherwise show up in the
      // next one.
      state.settingsSaveStatus = "";
      page.render();
    };
    return html`<button
      type="button"
      class="list-row"
      data-settings-target=${target}
      aria-current=${target === state.settingsSection ? "page" : nothing}
      @click=${choose}
    >
      ${content}
    </button>`;
  }

  /** The window's own notice lies behind the settings. */
  function failure(): TemplateResult | typeof nothing {
    if (!state.lastError) return nothing;
    const dismiss = () => {
      page.clearRuntimeError();
      page.render();
    };
    return html`<div class="settings-failure" role="alert">
      <p><strong>${translated(state.lastError.lead)}</strong> ${state.lastError.reason}</p>
      ${iconButton(t("dismiss"), "ti ti-x", dismiss)}
    </div>`;
  }

  return { render };
}
