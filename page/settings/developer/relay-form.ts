/*
 * Builds the relay section of the settings page as a closure that returns its template. Typed
 * values gather in `edits`, which lies over the saved settings, and both the save and the test
 * read the merged, trimmed result. Each handler sets its own busy flag, draws, awaits its call,
 * then leaves a message in the shared `result`, which the form's foot displays. Since nothing here
 * is observed, state that changes outside a draw needs a `page.render()` to become visible.
 */
import { html, type TemplateResult } from "lit-html";
import type { ConnectionTestResult } from "../../../shared/providers/connection-test-result.ts";
import type { WebToolSettings } from "../../../shared/providers/provider-settings.ts";
import { switchControl } from "../../controls/choice.ts";
import { writeProviderSettings } from "../../shell/registry-writes.ts";
import type { SettingsPage } from "../settings-page.ts";
import { button, formFoot, sectionHead, settingRow, textRow } from "../surface/layout.ts";
import { reportedSave } from "../surface/reported-save.ts";
import { failedCall, formatConnectionTestMessage } from "./connection-message.ts";
import { t } from "./texts.ts";

/** The form of the relay through which web searches go. */
export function createRelayForm(page: SettingsPage): () => TemplateResult {
  let edits: Partial<WebToolSettings> = {};
  let isSaving = false;
  let isTesting = false;
  let result = "";

  // Later spreads win: defaults, then saved settings, then unsaved edits. With a saved `enabled:
  // true` and edits of `{ enabled: false }` the form shows false. Before the provider settings
  // have loaded, the optional chain gives undefined, which spreads to nothing, so the defaults
  // hold.
  const shown = () => ({
    enabled: false,
    relayBaseUrl: "",
    relayToken: "",
    ...page.state.providerSettings?.webTools,
    ...edits,
  });

  function buildEditedWebToolSettings(): WebToolSettings {
    const { enabled, relayBaseUrl, relayToken } = shown();
    return { enabled, relayBaseUrl: relayBaseUrl.trim(), relayToken: relayToken.trim() };
  }

  // Replaces the object instead of changing it, because `saveWebSearch` compares identities to
  // notice typing that happened during a save.
  function edit(change: Partial<WebToolSettings>): void {
    edits = { ...edits, ...change };
    page.render();
  }

  async function saveWebSearch(): Promise<void> {
    if (isSaving) return;
    const sent = edits;
    // Built before the first await, so what is written is the form as it stood at the click,
    // whatever is typed meanwhile.
    const webTools = buildEditedWebToolSettings();
    isSaving = true;
    result = "";
    page.render();
    const isSaved = await reportedSave(page, () => writeProviderSettings((newest) => ({ ...newest, webTools })), {
      saved: "Web search relay settings saved.",
      lead: "Failed to save web search relay settings",
    });
    // Edits are dropped only if the save succeeded and none was added while it ran. Otherwise they
    // stay on top of the saved values, so a failed save loses no input.
    if (isSaved && edits === sent) edits = {};
    result = t(isSaved ? "providerSaveSuccess" : "providerSaveError");
    isSaving = false;
    page.render();
  }

  async function testWebSearchRelay(): Promise<void> {
    if (isTesting) return;
    isTesting = true;
    result = "";
    page.render();
    // Tests what the form shows, saved or not. A rejected call is reported and turned into
    // `failedCall`, so the lines below still run and the button doesn't stay busy.
    const found = await corvantaApi.testWebRelay(buildEditedWebToolSettings()).catch((error) => {
      page.setRuntimeError("Failed to test web search relay", error);
      return failedCall;
    });
    result = relayMessage(found);
    isTesting = false;
    page.render();
  }

  return () => {
    const { enabled, relayBaseUrl, relayToken } = shown();
    return html`${sectionHead(t("relay"), t("relay.lead"))}
    ${settingRow(
      t("relay.enabled"),
      "",
      switchControl(t("relay.enabled"), enabled, (on) => edit({ enabled: on })),
    )}
    ${textRow({
      label: t("relay.address"),
      hint: t("relay.address.hint"),
      type: "url",
      placeholder: "https://relay.example.com",
      value: relayBaseUrl,
      change: (value) => edit({ relayBaseUrl: value }),
    })}
    ${textRow({
      label: t("relay.token"),
      hint: t("relay.token.hint"),
      type: "password",
      placeholder: t("relay.token.empty"),
      value: relayToken,
      change: (value) => edit({ relayToken: value }),
    })}
    ${formFoot(result, [
      button(t("relay.test"), testWebSearchRelay, { busy: isTesting }),
      button(t("save"), saveWebSearch, { look: "primary", busy: isSaving }),
    ])}`;
  };
}

/**
 * A latency of 42 adds " (42ms)" to the success text; a missing or zero latency adds nothing. A
 * failure text ends in a colon, and the formatted reason follows it.
 */
function relayMessage(found: ConnectionTestResult): string {
  if (!found.ok) return t("webSearchRelayUnreachable") + formatConnectionTestMessage(found);
  return t("webSearchRelayReachable") + (found.latencyMs ? ` (${found.latencyMs}ms)` : "");
}
