/*
 * Connects the settings and the help centre to the page. Each is created once and joins the render
 * cycle, where it draws only while the state names it as the open surface. Opening and closing
 * both go through `show`, which changes that state and then renders.
 */
import type { TemplateResult } from "lit-html";
import { renderSecurityCenter, securityCenterSection } from "../../approvals/security-center/glue.ts";
import { neighbours as chrome } from "../../shell/chrome/neighbours.ts";
import { setSecondarySurface } from "../../shell/chrome/surfaces.ts";
import { el } from "../../shell/elements.ts";
import { joinRender, render } from "../../shell/render.ts";
import { refreshDiagnostics } from "../../shell/start/diagnostics.ts";
import type { SecondarySurface } from "../../shell/state/chrome.ts";
import { state } from "../../shell/state.ts";
import { createAccountSettings } from "../account/account-settings.ts";
import { createAppearanceSettings } from "../appearance/appearance-controls.ts";
import { createDeveloperSettings } from "../developer/developer-settings.ts";
import { createRelayForm } from "../developer/relay-form.ts";
import { runtimeStatus } from "../developer/runtime-status.ts";
import { createHelpCenter } from "../help/help-center.ts";
import { openVelmoraWebsite } from "../login/glue.ts";
import { logSettings } from "../logs/log-settings.ts";
import { neighbours } from "../neighbours.ts";
import type { SettingsPage } from "../settings-page.ts";
import { createSettingsView } from "./settings-view.ts";

export function joinSettingsSurface(page: SettingsPage, update: () => TemplateResult): void {
  // Built once and reused by each draw, so what a section keeps in its closure outlasts a change
  // of tab.
  const sections = {
    models: createAccountSettings(page, { openWebsite: openVelmoraWebsite, signOut: () => chrome.signOut() }),
    runtime: () => runtimeStatus(state),
    appearance: createAppearanceSettings(page),
    "command-permissions": () => securityCenterSection,
    update,
    logs: () => logSettings(state),
    websearch: createRelayForm(page),
    developer: createDeveloperSettings(page),
  };
  const view = createSettingsView(el.settingsSurface, {
    page,
    // Read at each call, since the tour may join after this surface has been set up.
    sections: () => ({ ...sections, "getting-started": neighbours.gettingStarted }),
    close: () => show("none"),
  });
  joinRender("settings", () => {
    const isOpen = state.activeSecondarySurface === "settings";
    if (isOpen) view.render();
    // Called on each render, also when the answer is false, so the security centre learns that its
    // section is no longer shown.
    renderSecurityCenter(isOpen && state.settingsSection === "command-permissions");
  });
}

export function joinHelpSurface(): void {
  const help = createHelpCenter(el.helpSurface, {
    state,
    refreshDiagnostics,
    openRecovery() {
      // Must be set before `show`, which renders at once and would otherwise draw the section that
      // was open last.
      state.settingsSection = "logs";
      show("settings");
    },
    close: () => show("none"),
  });
  joinRender("help", () => state.activeSecondarySurface === "help" && help.render());
}

function show(surface: SecondarySurface): void {
  setSecondarySurface(surface);
  render();
}
