import { html, nothing, type TemplateResult } from "lit-html";
import { type MenuEntry, toggleMenu } from "../../controls/floating/menu.ts";
import { icon } from "../../controls/icon.ts";

/** A button that opens a menu, also with an arrow key. Without `text` it shows three dots. */
export function menuButton(label: string, entries: readonly MenuEntry[], text?: TemplateResult): TemplateResult {
  const open = (event: Event) => {
    event.preventDefault();
    toggleMenu(event.currentTarget as Element, entries);
  };
  return html`<button
    type="button"
    class="${text ? "button" : "icon-button"} small"
    aria-haspopup="menu"
    aria-expanded="false"
    aria-label=${label}
    data-tooltip=${text ? nothing : label}
    @click=${open}
    @keydown=${(event: KeyboardEvent) => (event.key === "ArrowDown" || event.key === "ArrowUp") && open(event)}
  >
    ${text ?? icon("dots")}
  </button>`;
}
