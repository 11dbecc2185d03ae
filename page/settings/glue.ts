import { renderSecurityCenter, securityCenterSection } from "../approvals/security-center/glue.ts";
import { neighbours as chrome, joinChrome } from "../shell/chrome/neighbours.ts";
import { openPage } from "../shell/chrome/panels/documentation.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { el } from "../shell/elements.ts";
import { clearRuntimeError, setRuntimeError } from "../shell/notices.ts";
import { joinRender, render } from "../shell/render.ts";
import { surfaceShown } from "../shell/signals.ts";
import { refreshAccountUsage } from "../shell/start/account-usage.ts";
import { refreshDiagnostics } from "../shell/start/diagnostics.ts";
import type { SecondarySurface } from "../shell/state/chrome.ts";
import { state } from "../shell/state.ts";
import { refreshBootstrap } from "../shell/threads/bootstrap-refresh.ts";
import { createAccountSettings } from "./account/account-settings.ts";
import { createAppearanceSettings } from "./appearance/appearance-controls.ts";
import { createDeveloperSettings } from "./developer/developer-settings.ts";
import { createRelayForm } from "./developer/relay-form.ts";
import { runtimeStatus } from "./developer/runtime-status.ts";
import { createDocumentationPanel } from "./documentation/documentation-panel.ts";
import { routeDocumentationLinks } from "./documentation/page-links.ts";
import { createHelpCenter } from "./help/help-center.ts";
import type { MediaStudio } from "./login/account/login-state.ts";
import { openVelmoraWebsite } from "./login/glue.ts";
import { logSettings } from "./logs/log-settings.ts";
import { neighbours } from "./neighbours.ts";
import type { SettingsPage } from "./settings-page.ts";
import { createSettingsView } from "./surface/settings-view.ts";
import { startUpdates } from "./updates/glue.ts";

/** Settings, help, documentation and updates: joins the page once, when it loads. */
export function startSettings(studio?: MediaStudio): void {
  const documentation = createDocumentationPanel((page) => corvantaApi.getDocumentationPage(page));
  routeDocumentationLinks(openPage);
  joinChrome({ openDocumentationPage: documentation.open });
  joinRender("documentation", documentation.render);

  const refreshWorkbench = () => refreshBootstrap(true);
  joinSettingsSurface(
    { state, studio, render, refreshWorkbench, setRuntimeError, clearRuntimeError },
    documentation.open,
  );
  joinHelpSurface();
  surfaceShown.on(({ surface, previous }) => {
    if (surface === previous) return;
    state.accountSettingsMessage = "";
    if (surface === "settings") void refreshAccountUsage().then(render);
    if (surface === "settings" || surface === "help") void refreshDiagnostics().then(render);
  });
}

function joinSettingsSurface(page: SettingsPage, openDocumentation: (page: string) => void): void {
  const sections = {
    models: createAccountSettings(page, { openWebsite: openVelmoraWebsite, signOut: () => chrome.signOut() }),
    runtime: () => runtimeStatus(state),
    appearance: createAppearanceSettings(page),
    "command-permissions": () => securityCenterSection,
    update: startUpdates(openDocumentation),
    logs: () => logSettings(state),
    websearch: createRelayForm(page),
    developer: createDeveloperSettings(page),
  };
  const view = createSettingsView(el.settingsSurface, {
    page,
    sections: () => ({ ...sections, "getting-started": neighbours.gettingStarted }),
    close: () => show("none"),
  });
  joinRender("settings", () => {
    const isOpen = state.activeSecondarySurface === "settings";
    if (isOpen) view.render();
    renderSecurityCenter(isOpen && state.settingsSection === "command-permissions");
  });
}

function joinHelpSurface(): void {
  const help = createHelpCenter(el.helpSurface, {
    state,
    refreshDiagnostics,
    openRecovery() {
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
