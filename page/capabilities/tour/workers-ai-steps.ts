/*
 * Renders the Workers AI step of the setup and reads its form back. Defaults taken from the
 * Cloudflare config go into renderWorkersAiForm, and readWorkersAiForm turns the submitted fields
 * into settings. The two are tied together by the names of the inputs, so a name has to change in
 * both.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import {
  type CloudflareConfig,
  DEFAULT_EMBEDDING_MODEL,
  type WorkersAiSettings,
} from "../../../shared/publishing/cloudflare.ts";
import { icon } from "../../controls/icon.ts";
import { t } from "./texts.ts";

export const WORKERS_FORM_ID = "new-user-tour-workers-form";

export interface WorkersAiDefaults {
  accountId: string;
  model: string;
}

/**
 * Falls back only on null or undefined: an empty workersAccountId would be kept, and accountId not
 * looked at. Without a config the account is empty and the default model is chosen.
 */
export function contextualWorkersAiDefaultsFromConfig(config: CloudflareConfig | null): WorkersAiDefaults {
  return {
    accountId: config?.workersAccountId ?? config?.accountId ?? "",
    model: config?.workersAiEmbeddingModel ?? DEFAULT_EMBEDDING_MODEL,
  };
}

export function renderWorkersAiBrowserSteps(reopen: boolean): TemplateResult {
  // Text between two bars becomes bold. "Press |Create| now" splits into three pieces, of which
  // the one at index 1 is strong. A text that begins with a bar gets an empty first piece, so the
  // odd positions still hold.
  const step = (text: string) =>
    html`<li>${text.split("|").map((piece, at) => (at % 2 ? html`<strong>${piece}</strong>` : piece))}</li>`;
  const reopenButton = html`<button type="button" class="button small quiet" data-tour-action="reopen-workers-ai">
    ${t("reopen-workers-ai")}${icon("external-link")}
  </button>`;
  return html`<ol class="tour-steps">${[t("browser.open"), t("browser.create"), t("browser.copy")].map(step)}</ol>
    ${reopen ? reopenButton : nothing}`;
}

/** The fields keep what the user typed for as long as the form stands; the token is never filled in. */
export function renderWorkersAiForm({ accountId, model }: WorkersAiDefaults): TemplateResult {
  // The set drops duplicates. A configured model outside the first two gets an option of its own;
  // without it the browser would select the first option, and submitting would change the model
  // unnoticed.
  const models = new Set([DEFAULT_EMBEDDING_MODEL, "@cf/qwen/qwen3-embedding-0.6b", model]);
  return html`${renderWorkersAiBrowserSteps(true)}
    <form id=${WORKERS_FORM_ID}>
      <label class="field">
        <span class="label">Account ID</span>
        <input name="accountId" class="input" required autocomplete="off" placeholder="Account ID" value=${accountId} />
        <span class="hint">${t(accountId ? "accountKnown" : "accountUnknown")}</span>
      </label>
      <label class="field">
        <span class="label">API Token</span>
        <input name="apiToken" type="password" class="input" required autocomplete="off" placeholder="API Token" />
      </label>
      <label class="field">
        <span class="label">${t("model")}</span>
        <select name="workersAiEmbeddingModel" class="input">
          ${[...models].map((name) => html`<option ?selected=${name === model}>${name}</option>`)}
        </select>
      </label>
    </form>`;
}

/**
 * The account ID is trimmed, while the token and the model are passed on as they stand. A field
 * missing from the form would come out as the text "null".
 */
export function readWorkersAiForm(form: HTMLFormElement): WorkersAiSettings {
  const fields = new FormData(form);
  return {
    workersAccountId: String(fields.get("accountId")).trim(),
    workersAiApiToken: String(fields.get("apiToken")),
    workersAiEmbeddingModel: String(fields.get("workersAiEmbeddingModel")),
  };
}
