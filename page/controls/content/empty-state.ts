import { html, type TemplateResult } from "lit-html";

/** What an empty place shows: one line on what belongs there, and the one action that fills it. */
export function emptyState(icon: string, text: string, action?: { label: string; run(): void }): TemplateResult {
  return html`<div class="empty">
    <i class=${icon} aria-hidden="true"></i>
    <p>${text}</p>
    ${action ? html`<button type="button" class="button" @click=${action.run}>${action.label}</button>` : null}
  </div>`;
}
