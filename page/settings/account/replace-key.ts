import { render as draw, html } from "lit-html";
import { generations } from "../../shell/guards.ts";
import { refreshAccountUsage, unavailableAccountUsageSnapshot } from "../../shell/start/account-usage.ts";
import { mediaStudio } from "../login/account/media-studio.ts";
import type { SettingsPage } from "../settings-page.ts";
import { button, iconButton } from "../surface/layout.ts";
import { accountSettingsErrorMessage } from "./error-message.ts";
import { t } from "./texts.ts";

/** Asks for another key. The key lives in the field alone, and the dialog leaves the document when it closes. */
export function openReplaceKeyDialog(page: SettingsPage): void {
  const dialog = Object.assign(document.createElement("dialog"), {
    className: "dialog replace-key",
    ariaLabel: t("key.replace"),
  });
  const field = () => dialog.querySelector("input");
  const typedKey = () => field()?.value.trim() ?? "";
  let isPending = false;
  let isKeyShown = false;
  let message = "";

  function render(): void {
    draw(
      html`<h2>${t("key.replace")}</h2>
        <p>${t("key.replace.text")}</p>
        <form id="account-replace-form" @submit=${submit}>
          <input
            class="input"
            type=${isKeyShown ? "text" : "password"}
            aria-label=${t("key.new")}
            placeholder=${t("key.new")}
            autocomplete="off"
            spellcheck="false"
            ?disabled=${isPending}
            @input=${render}
          />
          ${iconButton(t(isKeyShown ? "key.hide" : "key.show"), isKeyShown ? "ti ti-eye-off" : "ti ti-eye", toggleKeyShown)}
        </form>
        <p role="alert">${message}</p>
        <div class="actions">
          ${button(t("cancel"), () => dialog.close(), { disabled: isPending })}
          <button form="account-replace-form" class="button primary" aria-busy=${isPending} ?disabled=${isPending || !typedKey()}>
            ${t(isPending ? "key.checking" : "key.submit")}
          </button>
        </div>`,
      dialog,
    );
    field()?.focus();
  }

  function toggleKeyShown(): void {
    isKeyShown = !isKeyShown;
    render();
  }

  async function submit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    if (isPending || !typedKey()) return;
    isPending = true;
    message = "";
    render();
    try {
      await handleReplaceAccountKey(page, typedKey());
      dialog.close();
    } catch (error) {
      message = accountSettingsErrorMessage(error);
    }
    dialog.querySelector("form")?.reset();
    isPending = isKeyShown = false;
    render();
  }

  dialog.addEventListener("cancel", (event) => isPending && event.preventDefault());
  dialog.addEventListener("close", () => dialog.remove());
  render();
  document.body.append(dialog);
  dialog.showModal();
}

/** Rejects when the key is refused. Once the connection has changed otherwise, this changes nothing any more. */
async function handleReplaceAccountKey(page: SettingsPage, apiKey: string): Promise<void> {
  const { state } = page;
  const generation = ++generations.accountConnectionGeneration;
  const isCurrent = () => generation === generations.accountConnectionGeneration;
  state.accountRefreshPending = false;
  state.accountUsageRefreshPending = false;
  mediaStudio.suspendAccount?.();
  try {
    const siteId = state.account?.connection.siteId ?? "production";
    const {
      account: connection,
      catalog,
      defaults,
      selectedModelIds,
    } = await corvantaApi.replaceAccountCredential({ apiKey, siteId });
    if (!isCurrent()) return;
    const usage = state.account?.usage ?? unavailableAccountUsageSnapshot();
    state.account = { connection, catalog, defaults, selectedModelIds, usage };
    state.accountModelSelectionDraft = [...selectedModelIds];
    state.accountSettingsMessage = t("key.replaced");
    page.clearRuntimeError();
    void refreshAccountUsage().then(page.render);
  } finally {
    if (isCurrent()) mediaStudio.resumeAccount?.();
    page.render();
  }
}
