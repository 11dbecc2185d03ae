import { html, nothing, type TemplateResult } from "lit-html";

export interface ProgressCount {
  done: number;
  total: number;
}

/** Without a count the bar sweeps: a share is measured or absent. */
export function progressBar(label: string, count?: ProgressCount | null): TemplateResult {
  const measured = count && count.total > 0 ? count : undefined;
  return html`<progress class="progress" aria-label=${label} max=${measured?.total ?? nothing} value=${measured?.done ?? nothing}></progress>`;
}

export interface ProgressLine {
  /** What is being done. */
  text: string;
  count?: ProgressCount | null | undefined;
  /** Usually the way to stop. */
  action?: { label: string; run(): unknown } | undefined;
}

/** Long work in one line of text. The bar below it takes no room, so the line can replace a status without moving anything. */
export function progressLine({ text, count, action }: ProgressLine): TemplateResult {
  return html`<div class="progress-line">
    <span role="status">${text}</span>
    ${count ? html`<span>${count.done} / ${count.total}</span>` : nothing}
    ${action ? html`<button type="button" @click=${() => action.run()}>${action.label}</button>` : nothing}
    ${progressBar(text, count)}
  </div>`;
}
