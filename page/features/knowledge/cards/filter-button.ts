/*
 * Draws one filter as a button that shows the choice in force and opens a menu of the options with
 * their counts. Picking an entry just reports its key, and the owner renders the button again.
 */
import { html, type TemplateResult } from "lit-html";
import { toggleMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import type { LlmWikiPopularFilterOption } from "./browse-list.ts";
import { t } from "./texts.ts";

export interface Filter {
  id: string;
  name: string;
  options: LlmWikiPopularFilterOption[];
  chosenKey: string;
  choose(key: string): void;
}

export function filterButton({ id, name, options, chosenKey, choose }: Filter): TemplateResult {
  // The fallback needs a list that isn't empty; the browse options start with "all".
  const chosen = options.find(({ key }) => key === chosenKey) ?? options[0]!;
  // A function, so the entries are built when the button is clicked.
  const entries = () =>
    options.map((option) => ({
      label: option.label,
      icon: `ti ti-${option.icon}`,
      detail: String(option.count),
      checked: option === chosen,
      choose: () => choose(option.key),
    }));
  return html`<button
    type="button"
    id=${id}
    class="button quiet small"
    aria-haspopup="menu"
    aria-expanded="false"
    aria-label=${t("filterChoice", { name, label: chosen.label, count: chosen.count })}
    ?disabled=${options.length < 2}
    @click=${(event: Event) => toggleMenu(event.currentTarget as Element, entries(), name)}
  >
    ${icon(chosen.icon)} ${chosen.shortLabel ?? chosen.label} ${icon("chevron-down")}
  </button>`;
}
