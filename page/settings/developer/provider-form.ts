/*
 * Draws the form for a user's own provider and runs its saves and connection tests. Until
 * something is typed, the form shows a draft derived from the stored settings; from then on
 * `edits` holds the complete draft. A save writes the settings first and checks the connection
 * afterwards, and both kinds of check report to one result line. Since the user can go on typing
 * or switch providers during a call, each result is shown only if it is still awaited.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { ProviderConfig, ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { segmentedChoice, selectControl } from "../../controls/choice.ts";
import { createLatestOnlyGuard } from "../../controls/latest-only.ts";
import { writeProviderSettings } from "../../shell/registry-writes.ts";
import { accountProviderId } from "../login/models/language-model-reason.ts";
import type { SettingsPage } from "../settings-page.ts";
import { button, formFoot, sectionHead, settingRow, type TextSetting, textRow } from "../surface/layout.ts";
import { reportedSave } from "../surface/reported-save.ts";
import { failedCall, formatConnectionTestMessage } from "./connection-message.ts";
import {
  buildEditedProviderConfig,
  type ProviderDraft,
  providerDraftOf,
  routedThrough,
  routedToAccount,
} from "./provider-draft.ts";
import { t } from "./texts.ts";

/** The account's provider is the account's to change. */
const ownProviders = ({ providers }: ProviderSettings) => providers.filter(({ id }) => id !== accountProviderId);

/**
 * Shared by saving a provider and by going back to the account, as both write the same settings.
 */
const saveTexts = {
  saved: "Provider settings saved.",
  failed: "Provider settings could not be saved.",
  lead: "Failed to save provider settings",
};

/** The form in which a user enters a provider of their own. */
export function createProviderForm(page: SettingsPage): () => TemplateResult {
  const { state } = page;
  // Null means that the user hasn't chosen here, so the active provider is shown.
  let selectedProviderId: string | null = null;
  /** Null while the form shows what is stored. */
  let edits: ProviderDraft | null = null;
  // Also keeps a second save from starting, whereas `isTesting` only marks its button as busy.
  let isSaving = false;
  let isTesting = false;
  let result = "";
  /** A result that comes once the user has gone on isn't about what the form shows by then. */
  const results = createLatestOnlyGuard();

  // When the account is active, its id isn't among those offered, and the general
  // OpenAI-compatible provider is shown instead. Without that one either, the result is undefined
  // and the form draws nothing.
  function shownProvider(settings: ProviderSettings): ProviderConfig | undefined {
    const offered = ownProviders(settings);
    const wantedId = selectedProviderId ?? settings.activeProviderId;
    return offered.find(({ id }) => id === wantedId) ?? offered.find(({ id }) => id === "provider-openai-compatible");
  }

  function clearResult(): void {
    // Emptying the text isn't enough: a call still under way would fill it again when it returns.
    results.invalidate();
    result = "";
  }

  function selectProvider(id: string): void {
    // The draft belongs to the provider being left; kept, it would be shown and saved under the
    // new one.
    selectedProviderId = id;
    edits = null;
    clearResult();
    page.render();
  }

  function edit(draft: ProviderDraft): void {
    // A complete draft, and a new object for each change, which lets `saveProvider` compare by
    // identity.
    edits = draft;
    clearResult();
    state.settingsSaveStatus = "Unsaved provider changes.";
    page.render();
  }

  // Writes the draft, then checks the connection with the config that was saved. Provider and
  // draft are fixed at the click, so later typing changes neither what is written nor what is
  // checked.
  async function saveProvider(provider: ProviderConfig, draft: ProviderDraft): Promise<void> {
    if (isSaving) return;
    const edited = buildEditedProviderConfig(provider, draft);
    isSaving = true;
    // Taken before the first await. An edit or a change of provider during the save invalidates
    // it, and the outcome is then dropped.
    const isAwaited = results.begin();
    result = t("providerSaveValidating");
    page.render();
    // The change is given as a function of the newest settings, so it is applied to what another
    // save has stored meanwhile, such as the relay's options, instead of overwriting it with an
    // older copy.
    const isSaved = await reportedSave(
      page,
      () => writeProviderSettings((newest) => routedThrough(newest, edited, draft)),
      saveTexts,
    );
    // What was typed during the save stays.
    if (isSaved && edits === draft) edits = null;
    // The check runs only after a successful write. It settles with a text even when the call
    // fails, so the lines below are reached and the button is released.
    const outcome = isSaved ? await checkSaved(edited) : t("providerSaveError");
    if (isAwaited()) result = outcome;
    // Reset whether or not the result was still awaited; otherwise typing during a save would
    // block all later ones.
    isSaving = false;
    page.render();
  }

  // Tests what is typed, without saving it first. A failed call is reported to the page and turned
  // into `failedCall`, so the result line has something to format.
  async function testProviderConnection(provider: ProviderConfig, draft: ProviderDraft): Promise<void> {
    isTesting = true;
    const isAwaited = results.begin();
    result = "";
    page.render();
    const found = await corvantaApi
      .testProviderConnection(buildEditedProviderConfig(provider, draft))
      .catch((error) => {
        page.setRuntimeError("Failed to test provider connection", error);
        return failedCall;
      });
    if (isAwaited()) result = formatConnectionTestMessage(found);
    isTesting = false;
    page.render();
  }

  function wayBack({ providers, activeProviderId }: ProviderSettings): TemplateResult | typeof nothing {
    const account = providers.find(({ id }) => id === accountProviderId);
    // Offers the way back only if there is an account provider and another one is active.
    if (!account || activeProviderId === account.id) return nothing;
    const useAccount = () => {
      // The line on show is about the user's own provider and would mislead once the account
      // answers.
      clearResult();
      return reportedSave(page, () => writeProviderSettings((newest) => routedToAccount(newest, account)), saveTexts);
    };
    return settingRow(t("account.unused"), t("account.unused.hint"), button(t("account.use"), useAccount));
  }

  return () => {
    const settings = state.providerSettings;
    const provider = settings && shownProvider(settings);
    if (!provider) return html``;
    // While nothing is typed, this is a new object on each render and `edits` stays null. After
    // typing, it is the very object in `edits`, which a finished save recognizes and clears.
    const draft = edits ?? providerDraftOf(provider, settings);
    const choice = selectControl({
      label: t("provider.choice"),
      value: provider.id,
      options: ownProviders(settings).map(({ id, name }) => ({ value: id, label: name })),
      choose: selectProvider,
    });
    // A field reports only its own change, which is merged into the draft on show to give `edit` a
    // complete one.
    return html`${sectionHead(t("provider"), t("provider.lead"))} ${wayBack(settings)}
    ${settingRow(t("provider.choice"), "", choice)}
    ${providerFields(draft, (change) => edit({ ...draft, ...change }))}
    ${formFoot(result, [
      button(t("provider.test"), () => testProviderConnection(provider, draft), { busy: isTesting }),
      button(t("provider.save"), () => saveProvider(provider, draft), { look: "primary", busy: isSaving }),
    ])}`;
  };
}

/** A check that fails is no failed save: only the result line tells of it. */
async function checkSaved(provider: ProviderConfig): Promise<string> {
  // Unlike the form's own test, a failed call here leaves no error on the page, since the settings
  // themselves were saved.
  const found = await corvantaApi.testProviderConnection(provider, { forceChatProbe: true }).catch(() => failedCall);
  const lead = found.ok ? `${t("providerSaveSuccess")} · ` : t("providerSaveSavedButFailed");
  return lead + formatConnectionTestMessage(found);
}

function providerFields(draft: ProviderDraft, edit: (change: Partial<ProviderDraft>) => void): TemplateResult {
  // Covers the fields that are free text. The two excluded names have a fixed set of values and
  // are drawn as segmented choices below.
  const field = (name: Exclude<keyof ProviderDraft, "protocol" | "authHeader">, more: Partial<TextSetting>) =>
    textRow({ label: t(`provider.${name}`), value: draft[name], change: (value) => edit({ [name]: value }), ...more });
  const protocol = segmentedChoice({
    label: t("provider.protocol"),
    value: draft.protocol,
    options: (["openai", "anthropic"] as const).map((value) => ({ value, label: t(`protocol.${value}`) })),
    choose: (chosen) => edit({ protocol: chosen }),
  });
  const authHeader = segmentedChoice({
    label: t("provider.authHeader"),
    value: draft.authHeader,
    options: [
      { value: "x-api-key", label: "x-api-key" },
      { value: "bearer", label: "Bearer" },
    ],
    choose: (chosen) => edit({ authHeader: chosen }),
  });
  // The header choice is drawn under the same condition under which `buildEditedProviderConfig`
  // stores it. While hidden it stays in the draft, so switching to OpenAI and back before saving
  // keeps "bearer".
  return html`${settingRow(t("provider.protocol"), "", protocol)}
  ${draft.protocol === "anthropic" ? settingRow(t("provider.authHeader"), "", authHeader) : nothing}
  ${field("baseUrl", { type: "url", hint: t("provider.baseUrl.hint") })} ${field("apiKey", { type: "password" })}
  ${field("reasoning", { placeholder: "glm-5.1" })} ${field("vision", { placeholder: "glm-4.5v" })}
  ${field("embedding", { placeholder: "text-embedding-3-small" })}`;
}
