/*
 * Connects settings, help, documentation and updates to the shell. The documentation panel is
 * created at once, because links, chrome, drawing and the updates section all use it, while the
 * settings and help surfaces are imported only when one of them is first needed. After that, a
 * change of surface triggers the refreshes that its contents depend on.
 */
import { joinChrome } from "../shell/chrome/neighbours.ts";
import { openPage } from "../shell/chrome/panels/documentation.ts";
import { clearRuntimeError, setRuntimeError } from "../shell/notices.ts";
import { joinRender, render, startAtFirstUse } from "../shell/render.ts";
import { surfaceShown } from "../shell/signals.ts";
import { refreshAccountUsage } from "../shell/start/account-usage.ts";
import { refreshDiagnostics } from "../shell/start/diagnostics.ts";
import { state } from "../shell/state.ts";
import { refreshAfterChange } from "../shell/threads/bootstrap-refresh.ts";
import { createDocumentationPanel } from "./documentation/documentation-panel.ts";
import { routeDocumentationLinks } from "./documentation/page-links.ts";
import { startUpdates } from "./updates/glue.ts";

/** Settings, help, documentation and updates: joins the page once, when it loads. */
export function startSettings(): void {
  const documentation = createDocumentationPanel((page) => corvantaApi.getDocumentationPage(page));
  routeDocumentationLinks(openPage);
  joinChrome({ openDocumentationPage: documentation.open });
  joinRender("documentation", documentation.render);

  // The functions and state that the settings sections receive, so that they needn't import the
  // shell for them.
  const page = { state, render, refreshWorkbench: refreshAfterChange, setRuntimeError, clearRuntimeError };
  const updateSection = startUpdates(documentation.open);
  // The condition covers both surfaces because one import joins both.
  startAtFirstUse(
    () => state.activeSecondarySurface === "settings" || state.activeSecondarySurface === "help",
    async () => {
      const { joinSettingsSurface, joinHelpSurface } = await import("./surface/glue.ts");
      joinSettingsSurface(page, updateSection);
      joinHelpSurface();
    },
  );
  surfaceShown.on(({ surface, previous }) => {
    // Showing the same surface again neither clears the account message nor fetches anything.
    if (surface === previous) return;
    state.accountSettingsMessage = "";
    // Settings fetch account usage and diagnostics, help only the diagnostics. The two run
    // independently, and each draws when it is done, so neither waits for the other.
    if (surface === "settings") void refreshAccountUsage().then(render);
    if (surface === "settings" || surface === "help") void refreshDiagnostics().then(render);
  });
}
