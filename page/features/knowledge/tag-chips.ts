import { html, nothing } from "lit-html";
import { t } from "./texts.ts";

export function tagChips(tags: readonly string[]) {
  if (tags.length === 0) return nothing;
  return html`<ul class="knowledge-tags" aria-label=${t("tags")}>
    ${tags.map((tag) => html`<li>${tag}</li>`)}
  </ul>`;
}
