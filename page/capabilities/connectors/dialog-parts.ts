// What the dialogs of all services are made of.
import { html, nothing, type TemplateResult } from "lit-html";
import { clickCount } from "../../controls/floating/double-click.ts";
import { icon } from "../../controls/icon.ts";
import { brandMark } from "../../shell/places/brand-mark.ts";
import { catalogMark } from "../drawings/mark.ts";
import type { Service } from "./tab-state.ts";
import { t } from "./texts.ts";

/**
 * The tab's modal names this id in aria-labelledby, so a dialog drawn without dialogHead would
 * have no accessible name.
 */
export const DIALOG_TITLE_ID = "capability-connectors-modal-title";

/**
 * The keys include the three services, which lets cards and dialog heads look up a mark by the
 * service's id.
 */
export const marks = {
  cloudflare: catalogMark("ti ti-cloud-upload", "amber"),
  feishu: catalogMark("ti ti-feather", "sky"),
  wecom: catalogMark("ti ti-messages", "mint"),
  mcp: catalogMark("ti ti-plug", "violet"),
};

export function dialogHead(service: keyof typeof marks, title: string, text = ""): TemplateResult {
  return html`<header class="connector-head">
    <div class="connector-pair"><span class="catalog-mark" data-tint="sky">${brandMark()}</span>${icon("dots")}${marks[service]}</div>
    <h2 id=${DIALOG_TITLE_ID}>${title}</h2>
    ${text ? html`<p>${text}</p>` : nothing}
  </header>`;
}

export interface ButtonLook {
  kind?: "primary" | "danger" | "small";
  glyph?: string;
  disabled?: boolean;
  /** Shows a spinner in place of the glyph. */
  busy?: boolean;
}

/**
 * The result of press isn't awaited, so an asynchronous action has to deal with its own failure.
 * The action ends up in data-action and has no effect on the click.
 */
export function actionButton(
  action: string,
  label: string,
  press: () => unknown,
  look: ButtonLook = {},
): TemplateResult {
  // busy alone doesn't disable the button; callers that want both pass both.
  const { kind = "", glyph, disabled = false, busy = false } = look;
  // The button that comes up under the pointer, such as "Cancel", must not take the second half of a double click.
  const pressOnce = (event: MouseEvent) => clickCount(event) < 2 && press();
  return html`<button type="button" class="button ${kind}" data-action=${action} aria-busy=${busy} ?disabled=${disabled} @click=${pressOnce}>
    ${glyph && !busy ? icon(glyph) : nothing}${label}
  </button>`;
}

const noticeGlyphs = { alert: "alert-triangle", done: "circle-check", info: "info-circle" };

/** Stays in the page while it is empty, so that what it comes to say is announced. */
export function noticeLine(text: string, kind: keyof typeof noticeGlyphs = "info"): TemplateResult {
  // The explicit "polite" overrides the assertive announcement that the alert role would bring, so
  // a warning waits until the screen reader has finished.
  return html`<p class="notice-line ${kind}" role=${kind === "alert" ? "alert" : "status"} aria-live="polite" ?hidden=${!text}>
    ${icon(noticeGlyphs[kind])}<span>${text}</span>
  </p>`;
}

/**
 * choose is handed over bare as the listener, so it must not rely on its object as this. It also
 * lacks the double-click check of actionButton.
 */
export function exampleList(examples: readonly { label: string; choose(): void }[], disabled = false): TemplateResult {
  return html`<section class="prompt-list">
    <h3>${t("examples")}</h3>
    ${examples.map(
      ({ label, choose }) =>
        html`<button type="button" class="prompt-button" ?disabled=${disabled} @click=${choose}><span>${label}</span>${icon("arrow-up-right")}</button>`,
    )}
  </section>`;
}

/**
 * The section starts folded, so a disconnect button inside it is reached only after the summary
 * has been opened.
 */
export function permissionsSection(text: string, rows: unknown): TemplateResult {
  return html`<details class="connector-permissions">
    <summary>${t("permissions")}${icon("chevron-down")}</summary>
    <p>${text}</p>
    ${rows}
  </details>`;
}

/**
 * Pass nothing as the button for a row that offers no action, as the Cloudflare dialog does for a
 * capability that isn't available.
 */
export function connectionRow(name: string, status: string, button: unknown): TemplateResult {
  return html`<div class="setting"><div>${name}<div class="hint">${status}</div></div>${button}</div>`;
}

export interface Confirmation {
  service: Service;
  title: string;
  question?: string;
  consequence: string;
  /**
   * Empty as long as nothing has failed; the notice is then hidden.
   */
  failure: string;
  busy: boolean;
  cancel(): void;
  confirm(): void;
}

export function disconnectConfirmation({
  service,
  title,
  question,
  consequence,
  failure,
  busy,
  cancel,
  confirm,
}: Confirmation): TemplateResult {
  // busy locks just the confirm button. Cancel stays usable, so the user can leave while the
  // disconnect is still running.
  return html`${dialogHead(service, title, question)}
    <p class="centered">${consequence}</p>
    ${noticeLine(failure, "alert")}
    <div class="actions">
      ${actionButton("cancel-disconnect", t("cancel"), cancel)}
      ${actionButton(`confirm-disconnect-${service}`, t("confirm"), confirm, { kind: "danger", disabled: busy, busy })}
    </div>`;
}
