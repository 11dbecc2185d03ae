import { html, nothing, type TemplateResult } from "lit-html";

export type BadgeTone = "neutral" | "accent" | "success" | "warning" | "error";

/** A state in a word or two. */
export function statusBadge(text: string, tone: BadgeTone = "neutral"): TemplateResult {
  return html`<span class="status-badge" data-tone=${tone}>${text}</span>`;
}

export function tagList(tags: readonly string[], label?: string): TemplateResult {
  return html`<ul class="tag-list" aria-label=${label ?? nothing}>${tags.map((tag) => html`<li>${tag}</li>`)}</ul>`;
}

/** One of a row of filters; their container has the class "filter-chips". */
export function filterChip(label: unknown, pressed: boolean, choose: () => void): TemplateResult {
  return html`<button type="button" class="filter-chip" aria-pressed=${pressed} @click=${choose}>${label}</button>`;
}
