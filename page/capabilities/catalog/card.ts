// The one card of all catalogs, and the small parts that stand on it.
import { html, nothing, type TemplateResult } from "lit-html";

export interface CatalogCard {
  mark: TemplateResult;
  /** A button here makes the whole card its target. */
  title: unknown;
  subtitle: string;
  text: string;
  foot: unknown;
  /** Stands in the upper corner. */
  corner?: unknown;
  active?: boolean;
  /** What the delayed bubble of a skill says. */
  introduction?: string;
}

export function catalogCard(card: CatalogCard): TemplateResult {
  return html`<article class="catalog-card ${card.active ? "active" : ""}" data-skill-introduction=${card.introduction ?? nothing}>
    <header>
      ${card.mark}
      <div><h3>${card.title}</h3><small>${card.subtitle}</small></div>
      ${card.corner}
    </header>
    <p>${card.text}</p>
    <footer>${card.foot}</footer>
  </article>`;
}

export type StatusTone = "positive" | "warning" | "neutral";

export function statusLabel(text: string, tone: StatusTone): TemplateResult {
  return html`<small class="status-label" data-tone=${tone}>${text}</small>`;
}
