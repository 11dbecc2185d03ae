// The pieces of markup that the tabs have in common.
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { type BadgeTone, statusBadge } from "../../../controls/content/badges.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { icon } from "../../../controls/icon.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { fieldValue } from "./configuration.ts";
import { type TextKey, t } from "./texts.ts";
import type { Field, Notice, Workbench } from "./workbench.ts";

/**
 * Counted after stack lines are dropped: of 100 lines with 70 stack lines among them, the other 30
 * are all shown.
 */
const SHOWN_OUTPUT_LINES = 40;
/**
 * Seven files kept back are announced as 7, with five names and “…”.
 */
const NAMED_FILES = 5;

interface Button {
  id: string;
  label: TextKey;
  run(): unknown;
  isPrimary?: boolean;
  disabled?: boolean;
  busy?: boolean;
}

/**
 * busy disables the button as well, so a click can't start the same run again while it is shown as
 * running. When not busy, the aria-busy attribute is absent altogether. run is called without the
 * click event.
 */
export function button({ id, label, run, isPrimary, disabled, busy }: Button): TemplateResult {
  return html`<button
    type="button"
    id="cloudflare-${id}"
    class="button ${isPrimary ? "primary" : ""}"
    ?disabled=${disabled || busy}
    aria-busy=${busy ? "true" : nothing}
    @click=${() => run()}
  >${t(label)}</button>`;
}

export function heading(title: TextKey, line: TextKey, badge?: [TextKey, BadgeTone]): TemplateResult {
  return html`<header><h3>${t(title)}</h3>${badge ? statusBadge(t(badge[0]), badge[1]) : nothing}<p>${t(line)}</p></header>`;
}

/**
 * lit-html writes the open attribute only when isOpen differs from the last render, so a
 * disclosure that the user has opened stays open through redraws.
 */
export function disclosure(label: string, content: unknown, isOpen = false): TemplateResult {
  return html`<details class="disclosure" ?open=${isOpen}>
    <summary>${icon("chevron-right")}${label}</summary>
    <div class="cloudflare-stack">${content}</div>
  </details>`;
}

/** What follows a notice's first line is a program's output, of which the last lines are shown. */
export function noticeLine(id: string, said: Notice | null | undefined): TemplateResult {
  // Without a notice, first is undefined, which lit-html draws as nothing. The element itself
  // stays, so the status region exists before its text arrives.
  const [first, ...lines] = said?.text().trimEnd().split("\n") ?? [];
  // A build tool's own stack would push the reason out of sight.
  const output = lines.filter((line) => !/^\s+at \S/.test(line));
  return html`<div id="cloudflare-${id}" class="cloudflare-notice" role="status" data-tone=${said?.tone ?? nothing}
    >${first}${output.length > 0 ? html`<div class="output"><pre>${output.slice(-SHOWN_OUTPUT_LINES).join("\n").trim()}</pre></div>` : nothing}</div
  >`;
}

/**
 * The count covers all files kept back, even those whose names are cut off.
 */
export function withheldNote(withheld: readonly string[]): TemplateResult | typeof nothing {
  if (withheld.length === 0) return nothing;
  const names = withheld.slice(0, NAMED_FILES).join(", ") + (withheld.length > NAMED_FILES ? ", …" : "");
  return html`<p class="cloudflare-warning">${t("withheld", { count: withheld.length, names })}</p>`;
}

export function textField(
  bench: Workbench,
  field: Field,
  { id, label, placeholder, hint }: { id: string; label: string; placeholder: TextKey; hint?: TextKey },
): TemplateResult {
  // Copies the typed texts and replaces this field's alone. They are held apart from the
  // configuration, so one that arrives later doesn't erase them.
  const type = ({ target }: Event) =>
    bench.change({ typed: { ...bench.typed, [field]: (target as HTMLInputElement).value } });
  // live compares with what the input really contains, not with the last rendered value. Without
  // it, text edited by the user could stay when the bench returns to the value drawn before.
  return html`<label class="field">
    <span class="label">${label}</span>
    <input
      id="cloudflare-${id}"
      class="input"
      type=${field === "token" ? "password" : "text"}
      autocomplete="off"
      spellcheck="false"
      placeholder=${t(placeholder)}
      .value=${live(fieldValue(bench, field))}
      @input=${type}
    />
    ${hint ? html`<span class="hint">${t(hint)}</span>` : nothing}
  </label>`;
}

export function externalLink({ page }: Workbench, address: string, label = address): TemplateResult {
  // The browser's own navigation is stopped and the host is asked to open the address instead.
  function open(event: Event): void {
    event.preventDefault();
    void page.api.openExternalUrl(address);
  }
  return html`<a href=${address} title=${address} target="_blank" rel="noreferrer" @click=${open}>${label}</a>`;
}

export function copyButton(address: string, label: TextKey): TemplateResult {
  // Both outcomes are handled in the same then, so a refused clipboard ends in a toast and not in
  // an unhandled rejection.
  const copy = () =>
    navigator.clipboard.writeText(address).then(
      () => showToast(t("copied"), "positive"),
      () => showToast(t("copyFailed"), "danger"),
    );
  return html`<button type="button" class="icon-button small" aria-label=${t(label)} data-tooltip=${t(label)} @click=${copy}>
    ${icon("copy")}
  </button>`;
}

/** Cloudflare's addresses are all HTTPS; any other is the practice service's. */
export function practiceNote(address: string | null): TemplateResult | typeof nothing {
  // “https:” doesn't match, as its fifth character is “s” and not “:”. A null address gives no
  // note.
  return address?.startsWith("http:") ? html`<p class="cloudflare-warning">${t("practice")}</p>` : nothing;
}

export function formatTime(time: string | null | undefined): string {
  // new Date(null) would be the start of 1970, so a missing time becomes NaN first. That makes an
  // invalid date, which, like an unreadable text, is shown as an empty string.
  const date = new Date(time ?? Number.NaN);
  return Number.isNaN(date.getTime())
    ? ""
    : date.toLocaleString(currentLanguage(), { dateStyle: "medium", timeStyle: "short" });
}
