/*
 * Draws the developer section: two switches, with the provider and MCP forms beneath them. A
 * switch keeps no draft; turning it sends the complete settings to the host, and the answer
 * becomes the state that the next render reads.
 */
import { html, type TemplateResult } from "lit-html";
import type { DeveloperSettings } from "../../../shared/session/workbench-records.ts";
import { switchControl } from "../../controls/choice.ts";
import { translated } from "../../texts/fixed-texts.ts";
import type { SettingsPage } from "../settings-page.ts";
import { sectionHead, settingRow } from "../surface/layout.ts";
import { reportedSave } from "../surface/reported-save.ts";
import { createMcpForm } from "./mcp-form.ts";
import { createProviderForm } from "./provider-form.ts";
import { t } from "./texts.ts";

export function createDeveloperSettings(page: SettingsPage): () => TemplateResult {
  const { state } = page;
  // Both forms are created once, outside the render function, because they keep the selection and
  // unsaved edits in their closures. Created on each render, they would lose what the user typed.
  const providerForm = createProviderForm(page);
  const mcpForm = createMcpForm(page);

  function saveDeveloper(settings: DeveloperSettings): void {
    const save = async () => {
      // The host's answer is stored, not what was sent. When the call fails, the assignment is
      // skipped and the old settings stay.
      state.developerSettings = await corvantaApi.updateDeveloperSettings(settings);
    };
    void reportedSave(page, save, {
      saved: "Developer mode settings saved.",
      failed: "Developer settings could not be saved.",
      lead: "Failed to save Developer Mode settings",
    });
  }

  return () => {
    // Until settings are there, everything counts as off.
    const { enabled = false, allowList = {} } = state.developerSettings ?? {};
    // The allow list goes along, so switching developer mode off and on again keeps its entries.
    const mode = switchControl(t("developer.mode"), enabled, (on) => saveDeveloper({ enabled: on, allowList }));
    const providers = switchControl(
      t("feature.providerSettings"),
      allowList.providerSettings === true,
      (on) => saveDeveloper({ enabled, allowList: { ...allowList, providerSettings: on } }),
      !enabled,
    );
    const status = html`<span class="hint" role="status">${translated(state.settingsSaveStatus) || t("status.none")}</span>`;
    return html`${sectionHead(t("developer"), t("developer.lead"), status)} ${settingRow(t("developer.mode"), "", mode)}
    ${settingRow(t("feature.providerSettings"), "", providers)} ${providerForm()} ${mcpForm()}`;
  };
}
