/*
 * Opens a dialog for a new key and swaps the account's credential for it. Submitting runs
 * `replace`, which hands the trimmed key to `handleReplaceAccountKey` and turns a rejection into a
 * message for the dialog. The replacement raises the connection generation before it asks the
 * host, so answers to earlier requests no longer count.
 */
import { html } from "lit-html";
import { openDialog } from "../../controls/floating/dialog.ts";
import { generations } from "../../shell/guards.ts";
import { refreshAccountUsage, unavailableAccountUsageSnapshot } from "../../shell/start/account-usage.ts";
import { mediaStudio } from "../login/account/media-studio.ts";
import type { SettingsPage } from "../settings-page.ts";
import { iconButton } from "../surface/layout.ts";
import { accountSettingsErrorMessage } from "./error-message.ts";
import { t } from "./texts.ts";

/** Asks for another key. The key lives in the field alone, and the dialog leaves the document when it closes. */
export function openReplaceKeyDialog(page: SettingsPage): void {
  let isKeyShown = false;
  const typedKey = (values: FormData) => String(values.get("key") ?? "").trim();

  // Rendering evaluates `content` again with the new field type, after which the focus goes from
  // the pressed button back to the input.
  function toggleKeyShown(): void {
    isKeyShown = !isKeyShown;
    dialog.render();
    dialog.form.querySelector("input")?.focus();
  }

  async function replace(values: FormData): Promise<string | undefined> {
    try {
      await handleReplaceAccountKey(page, typedKey(values));
    } catch (error) {
      return accountSettingsErrorMessage(error);
    } finally {
      // Runs after success and failure alike, so a refused key has to be entered again and the
      // field is masked once more.
      dialog.form.reset();
      isKeyShown = false;
    }
  }

  const dialog = openDialog({
    title: t("key.replace"),
    text: t("key.replace.text"),
    content: () =>
      html`<div class="replace-key">
        <input
          class="input"
          name="key"
          type=${isKeyShown ? "text" : "password"}
          aria-label=${t("key.new")}
          placeholder=${t("key.new")}
          autocomplete="off"
          spellcheck="false"
        />
        ${iconButton(t(isKeyShown ? "key.hide" : "key.show"), isKeyShown ? "ti ti-eye-off" : "ti ti-eye", toggleKeyShown)}
      </div>`,
    actions: [
      { answer: "cancel", label: t("cancel") },
      {
        answer: "replace",
        label: t("key.submit"),
        busyLabel: t("key.checking"),
        // A key of nothing but spaces counts as empty.
        disabled: (values) => typedKey(values) === "",
        run: replace,
      },
    ],
  });
}

/** Rejects when the key is refused. Once the connection has changed otherwise, this changes nothing any more. */
async function handleReplaceAccountKey(page: SettingsPage, apiKey: string): Promise<void> {
  const { state } = page;
  // Raised before the request goes out, which also makes a refresh begun under the old key drop
  // its result.
  const generation = ++generations.accountConnectionGeneration;
  const isCurrent = () => generation === generations.accountConnectionGeneration;
  // Such a refresh returns without clearing its own flag once the generation has moved on, so the
  // flag would otherwise stay set and block later refreshes.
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
    // The host's answer holds no usage, so the previous figures stay until the refresh below
    // brings new ones.
    const usage = state.account?.usage ?? unavailableAccountUsageSnapshot();
    state.account = { connection, catalog, defaults, selectedModelIds, usage };
    state.accountModelSelectionDraft = [...selectedModelIds];
    state.accountSettingsMessage = t("key.replaced");
    page.clearRuntimeError();
    // Not awaited: the replacement counts as done without the usage, and a second render shows it
    // later.
    void refreshAccountUsage().then(page.render);
  } finally {
    // Resumes after a refused key too, but not when a later connection change has taken over.
    if (isCurrent()) mediaStudio.resumeAccount?.();
    page.render();
  }
}
