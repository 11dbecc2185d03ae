import { html, nothing, type TemplateResult } from "lit-html";
import type { AccountBootstrap } from "../../../shared/account/account-records.ts";
import { velmoraSite } from "../../../shared/account/sites.ts";
import { persistDesktopPreferences } from "../../shell/appearance/preferences.ts";
import { handleRefreshAccountUsage } from "../../shell/start/account-usage.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { silentlyRefreshLoginModels } from "../login/account/background-refresh.ts";
import type { SettingsPage } from "../settings-page.ts";
import { button, sectionHead, settingRow } from "../surface/layout.ts";
import { buildAccountSettingsView } from "./account-view.ts";
import { createModelContextLimitsPanel } from "./context-limits/context-limits-panel.ts";
import { defaultModelRows } from "./default-model.ts";
import { modelSelection } from "./model-selection.ts";
import { openReplaceKeyDialog } from "./replace-key.ts";
import { t } from "./texts.ts";
import { usageAnalysis, usageMetrics } from "./usage/usage-view.ts";

export interface AccountActions {
  openWebsite(): unknown;
  /** Asks first. */
  signOut(): unknown;
}

export function createAccountSettings(page: SettingsPage, actions: AccountActions): () => TemplateResult {
  const { state } = page;
  const limitsRoot = Object.assign(document.createElement("div"), {
    className: "setting-detail context-limits",
    hidden: true,
  });
  const limitsPanel = createModelContextLimitsPanel(limitsRoot, {
    async save(modelContextLimits) {
      const stored = await persistDesktopPreferences({ modelContextLimits });
      page.render();
      return stored.modelContextLimits ?? {};
    },
  });

  function contextLimits({ catalog, selectedModelIds }: AccountBootstrap): TemplateResult {
    const limits = state.preferences.modelContextLimits ?? {};
    const count = Object.keys(limits).length;
    limitsPanel.render(
      catalog?.entries.filter(({ id }) => selectedModelIds.includes(id) || Object.hasOwn(limits, id)) ?? [],
      limits,
    );
    const toggle = () => {
      limitsRoot.hidden = !limitsRoot.hidden;
      page.render();
    };
    return html`${settingRow(
      t("limits"),
      html`<span id="account-context-limits-summary">${count > 0 ? t("limits.some", { count }) : t("limits.none")}</span>`,
      html`<button
        id="account-context-limits-open"
        type="button"
        class="button"
        aria-expanded=${!limitsRoot.hidden}
        ?disabled=${!catalog}
        @click=${toggle}
      >
        ${t("limits.manage")}<i class="ti ti-${limitsRoot.hidden ? "chevron-down" : "chevron-up"}" aria-hidden="true"></i>
      </button>`,
    )}
    ${limitsRoot}`;
  }

  function controls(account: AccountBootstrap): TemplateResult {
    const view = buildAccountSettingsView(account);
    const keyLines = html`<p id="account-settings-key">${view.credentialLabel} · ${view.siteLabel}</p>
      <div data-account-capabilities>${view.capabilityLines.map((line) => html`<p>${line}</p>`)}</div>`;
    const replace = button(t("key.replace"), () => openReplaceKeyDialog(page), {
      id: "account-settings-replace-key",
      disabled: !view.canReplaceCredential,
    });
    const signOut = button(t("signOut"), actions.signOut, {
      id: "account-settings-disconnect",
      disabled: !view.canDisconnect,
    });
    return html`${defaultModelRows(page, account, view.canRefresh)}
    ${modelSelection(page, account, `${view.modelCountLabel} · ${view.catalogLabel}`)} ${contextLimits(account)}
    ${settingRow(t("key"), keyLines, replace)} ${settingRow(t("account"), t("account.hint"), signOut)}`;
  }

  /** Usage that can't be read doesn't tell whether the key still holds. The list of models does. */
  async function refreshUsage(): Promise<void> {
    await handleRefreshAccountUsage();
    if (state.account?.usage.status !== "available") await silentlyRefreshLoginModels(state, page.render);
  }

  function headActions(): TemplateResult {
    const view = state.account && buildAccountSettingsView(state.account);
    const busy = state.accountUsageRefreshPending;
    return html`<span id="account-settings-status-chip" class="status-badge" data-tone=${view?.statusTone ?? "neutral"}>
        ${view?.statusLabel ?? t("status.loading")}
      </span>
      ${button(t(busy ? "reading" : "refresh"), refreshUsage, {
        id: "account-usage-refresh",
        icon: "ti ti-refresh",
        disabled: !view,
        busy,
      })}
      ${
        velmoraSite().origin
          ? button(t("website"), actions.openWebsite, { id: "account-usage-open-velmora", icon: "ti ti-external-link" })
          : nothing
      }`;
  }

  return () => {
    const { account, accountUsageRefreshPending, accountSettingsMessage } = state;
    const usage = account && !accountUsageRefreshPending ? account.usage : null;
    return html`${sectionHead(t("title"), t(velmoraSite().origin ? "lead" : "lead.ownServer"), headActions())} ${usageMetrics(usage)} ${usageAnalysis(usage)}
      ${account ? controls(account) : nothing}
      <p id="account-settings-message" role="status">${translated(accountSettingsMessage) || nothing}</p>`;
  };
}
