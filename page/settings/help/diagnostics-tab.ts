/*
 * Draws the diagnostics tab of the help surface from the page state and the actions its caller
 * supplies. Diagnostics and shell details may arrive separately, so each part has its own loading
 * text, and the tab can be drawn before either is there.
 */
import { html, type TemplateResult } from "lit-html";
import type { DiagnosticsSnapshot } from "../../../shared/session/bootstrap-data.ts";
import type { PageState } from "../../shell/state.ts";
import { recentLog } from "../logs/log-settings.ts";
import { copyButton } from "../surface/copy-button.ts";
import { button } from "../surface/layout.ts";
import {
  applicationLine,
  diagnosticsSummary,
  helpDiagnosticsCopy,
  providerSummary,
  runtimeLine,
} from "./support-report.ts";
import { t } from "./texts.ts";

export interface DiagnosticsActions {
  /**
   * Kept by the caller, since the tab holds no state; it marks the refresh button as busy.
   */
  isRefreshing: boolean;
  refresh(): unknown;
  openRecovery(): void;
}

function statusLine({ provider, workspacePath }: DiagnosticsSnapshot): string {
  // Takes the last part that isn't empty, with either kind of slash: "C:\work\demo\" splits into
  // "C:", "work", "demo" and "", and gives "demo". A path of "/" has no such part and stands for
  // itself. An empty path stays empty, and the line then says that there is no workspace.
  const name = workspacePath.split(/[\\/]/).findLast(Boolean) ?? workspacePath;
  return `${providerSummary(provider)} · ${name ? t("workspace", { name }) : t("workspace.none")}`;
}

export function diagnosticsTab(
  { diagnostics, shellInfo, recentLogs }: PageState,
  actions: DiagnosticsActions,
): TemplateResult {
  const health = diagnostics?.provider.healthy ? "healthy" : "warning";
  // One word serves as both the dot's state and the text key. Loading has to be told apart here,
  // because missing diagnostics would otherwise count as a warning.
  const status = diagnostics ? health : "loading";
  // The log's name picks both the button's text and the directory that the host reveals.
  const folder = (log: "shell" | "backend") =>
    button(t(`open.${log}`), () => corvantaApi.revealLogDirectory(log), { icon: "ti ti-folder-open" });
  return html`<div class="help-page help-diagnostics" role="tabpanel">
    <header class="section-head">
      <h3><span class="status-dot" data-state=${status}></span>${t(status)}</h3>
      ${button(t("refresh"), actions.refresh, { icon: "ti ti-refresh", busy: actions.isRefreshing })}
      <p class="hint">${diagnostics ? statusLine(diagnostics) : t("loading.meta")}</p>
    </header>
    <pre class="plain-block">${diagnostics ? diagnosticsSummary(diagnostics) : t("loading.summary")}</pre>
    <p class="hint">${shellInfo ? `${applicationLine(shellInfo)} · ${runtimeLine(shellInfo)}` : t("loading.build")}</p>
    <div class="controls wraps">
      ${copyButton(t("copy"), diagnostics && shellInfo && helpDiagnosticsCopy(diagnostics, shellInfo), "primary")}
      ${folder("shell")} ${folder("backend")} ${button(t("recovery"), actions.openRecovery, { icon: "ti ti-tool" })}
    </div>
    ${recentLog(recentLogs)}
  </div>`;
}
